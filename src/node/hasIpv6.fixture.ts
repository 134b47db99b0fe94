import { networkInterfaces } from 'node:os';

/** Whether this computer can be reached at "::1". */
export const hasIpv6 = (): boolean =>
  Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ address }) => address === '::1'));
