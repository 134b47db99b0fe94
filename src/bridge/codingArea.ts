import { buildCodingArea } from './buildCodingArea';
import type { CorePort } from './corePort';

/** Lies in the scope in which the desktop layer runs this script, before the page's first script. */
declare const port: CorePort;

Object.defineProperty(globalThis, 'codingArea', {
  value: Object.freeze(buildCodingArea(port)),
  enumerable: true,
});
