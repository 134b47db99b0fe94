import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { extname, relative, resolve } from 'node:path';
import {
  isContainedRealFile,
  isInside,
  isSensitiveName,
  resolveRealAncestorPath,
} from '../../paths/containment';
import { isDir, isFile } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { INSPECTOR_BRIDGE_SCRIPT } from '../bridge/script';
import { withInserts, withReadableErrors } from './markup';

/** A preview has no token of the backend; that of its folder opens this folder and nothing else. */
const _GUI_PREVIEW_ALLOWED_ROOTS = new Map<string, string>();

export function _register_gui_preview_root(folder: string): string {
  const root = resolveRealPath(folder);
  const [known] = [..._GUI_PREVIEW_ALLOWED_ROOTS].find(([, other]) => other === root) ?? [];
  // It also serves as the name of a host, where the case of letters is lost.
  const token = known ?? randomBytes(24).toString('hex');
  _GUI_PREVIEW_ALLOWED_ROOTS.set(token, root);
  return token;
}

export interface Asset {
  status: number;
  type: string;
  body: string | Uint8Array;
}

/**
 * A file that a preview page asks for, by its path as it stands in the address. A page that `isOpened` by a link
 * takes the entry page's place, and gets the element picker like it.
 */
export async function serve_gui_preview_asset(
  token: string,
  encodedPath: string,
  isOpened = false,
): Promise<Asset> {
  const root = _GUI_PREVIEW_ALLOWED_ROOTS.get(token.replace(/=+$/, ''));
  if (!root || !isDir(root)) return refusal(403, 'Forbidden: unregistered preview root');
  const file = findAsset(root, encodedPath);
  if (typeof file !== 'string') return file;
  const type = MIME_BY_EXT[extname(file).toLowerCase()] ?? 'application/octet-stream';
  const bytes = await readFile(file);
  const isPage = isOpened && type.startsWith('text/html');
  const body = isPage ? withInserts(withReadableErrors(String(bytes)), '', INSPECTOR_BRIDGE_SCRIPT) : bytes;
  return { status: 200, type, body };
}

/** The real path of the file, or why it is not served. */
export function findAsset(root: string, encodedPath: string): string | Asset {
  const decoded = decode(encodedPath.replace(/[?#].*/s, ''));
  if (decoded === undefined) return refusal(403, 'Forbidden: malformed asset path');
  if (decoded.includes('\0')) return refusal(403, 'Forbidden');
  const path = decoded.replaceAll('\\', '/').replace(/^\/+/, '');
  if (path === '') return refusal(404, 'Not found');
  const file = resolveRealAncestorPath(resolve(root, path));
  if (!isInside(root, file, false)) return refusal(403, 'Forbidden: path traversal blocked');
  if (relative(root, file).split(/[/\\]/).some(isSensitiveName)) return refusal(403, 'Forbidden');
  if (!isFile(file)) return refusal(404, 'Asset not found');
  return isContainedRealFile(root, file) ?? refusal(403, 'Forbidden: unsafe asset path');
}

function decode(path: string): string | undefined {
  try {
    return decodeURIComponent(path);
  } catch {
    return undefined;
  }
}

const text = (type: string) => `${type}; charset=utf-8`;

const refusal = (status: number, body: string): Asset => ({ status, type: text('text/plain'), body });

const MIME_BY_EXT: Record<string, string> = {
  '.mjs': text('text/javascript'),
  '.js': text('text/javascript'),
  '.cjs': text('text/javascript'),
  '.css': text('text/css'),
  '.html': text('text/html'),
  '.htm': text('text/html'),
  '.json': text('application/json'),
  '.map': text('application/json'),
  '.txt': text('text/plain'),
  '.xml': text('application/xml'),
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.bmp': 'image/bmp',
  '.avif': 'image/avif',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
};
