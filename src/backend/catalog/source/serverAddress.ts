import { DEFAULT_DOWNLOAD_HOST } from '../../../shared/projects/defaults';

/** An address that no server can have. It stands for the package folder on this computer. */
export const LOCAL_PACKAGE_SOURCE_URL = 'http://packages.pelm.invalid';

/** The server that an address names, without path, query and user; empty when it names none. */
export function normalizeServerBaseUrl(address: string): string {
  const text = address.trim();
  if (text.includes(DEFAULT_DOWNLOAD_HOST) || !URL.canParse(text)) return '';
  const { protocol, host } = new URL(text);
  return host === '' ? '' : `${protocol}//${host}`;
}
