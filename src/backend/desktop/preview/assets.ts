import { randomBytes } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { basename, dirname, extname, posix, relative, resolve } from 'node:path';
import {
  isContainedRealFile,
  isInside,
  isSensitiveName,
  resolveRealAncestorPath,
} from '../../paths/containment';
import { isDir, isFile } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { ownParts } from './markup';
import { projectPage } from './projectPage';

interface PreviewRoot {
  folder: string;
  /** The page that a preview begins with, as its project names it. */
  entry: string;
  /** The folder of its host for which the page was built, such as "notes/"; mostly none. */
  place: string;
}

/** A preview has no token of the backend; that of its folder opens this folder and nothing else. */
const _GUI_PREVIEW_ALLOWED_ROOTS = new Map<string, PreviewRoot>();

/** Lets a preview load what lies beside the entry page of a project, or in a folder that is named alone. */
export function _register_gui_preview_root(projectFolder: string, entry = 'index.html', page = ''): string {
  const folder = resolveRealPath(dirname(resolve(projectFolder, entry)));
  const [known] = [..._GUI_PREVIEW_ALLOWED_ROOTS].find(([, other]) => other.folder === folder) ?? [];
  // It also serves as the name of a host, where the case of letters is lost.
  const token = known ?? randomBytes(24).toString('hex');
  _GUI_PREVIEW_ALLOWED_ROOTS.set(token, { folder, entry, place: findPlace(folder, page) });
  return token;
}

/** A script that the page expects at "/notes/app.js" and that lies in its folder as "app.js" tells of "notes/". */
function findPlace(folder: string, page: string): string {
  for (const path of ownParts(page)) {
    const names = (decode(path) ?? '').split('/').slice(1);
    const isThere = (_: string, from: number) =>
      typeof findAsset(folder, names.slice(from).join('/')) === 'string';
    const start = names.findIndex(isThere);
    if (start > 0) return `${names.slice(0, start).join('/')}/`;
  }
  return '';
}

/** Where a browser opens a registered page. Its router may look at the address. */
export function previewAddress(token: string, port: string | number): string {
  const { place = '' } = _GUI_PREVIEW_ALLOWED_ROOTS.get(token) ?? {};
  return `http://${token}.localhost:${port}/${encodeURI(place)}`;
}

export interface Asset {
  status: number;
  type: string;
  body: string | Uint8Array;
}

/** A file that a preview asks for, by its path as it stands in the address. What `isOpened` is a page of its own. */
export async function serve_gui_preview_asset(
  token: string,
  encodedPath: string,
  isOpened = false,
): Promise<Asset> {
  const root = _GUI_PREVIEW_ALLOWED_ROOTS.get(token.replace(/=+$/, ''));
  if (!root || !isDir(root.folder)) return refusal(403, 'Forbidden: unregistered preview root');
  const asked = decode(encodedPath.replace(/[?#].*/s, ''));
  if (asked === undefined) return refusal(403, 'Forbidden: malformed asset path');
  const path = `${asked}/`.startsWith(root.place) ? asked.slice(root.place.length) : asked;
  const file = isOpened ? findPage(root, path) : findAsset(root.folder, path);
  if (typeof file !== 'string') return file;
  const type = MIME_BY_EXT[extname(file).toLowerCase()] ?? 'application/octet-stream';
  const bytes = await readFile(file);
  const isPage = isOpened && type.startsWith('text/html');
  return { status: 200, type, body: isPage ? projectPage(String(bytes), sourceOf(file, root)) : bytes };
}

/** Web servers find a page without its ending, and by its folder. All other places are the entry page's own. */
function findPage({ folder, entry }: PreviewRoot, path: string): string | Asset {
  const names = path === '' ? [] : [path, `${path}.html`, `${path}/index.html`];
  const found = [...names, basename(entry)].map((name) => findAsset(folder, name));
  const isAnswer = (file: string | Asset) => typeof file === 'string' || file.status !== 404;
  return found.find(isAnswer) ?? refusal(404, 'Asset not found');
}

/** The real path of the file, or why it is not served. */
function findAsset(root: string, decodedPath: string): string | Asset {
  if (decodedPath.includes('\0')) return refusal(403, 'Forbidden');
  const path = decodedPath.replaceAll('\\', '/').replace(/^\/+/, '');
  if (path === '') return refusal(404, 'Not found');
  const file = resolveRealAncestorPath(resolve(root, path));
  if (!isInside(root, file, false)) return refusal(403, 'Forbidden: path traversal blocked');
  if (isPrivate(root, file)) return refusal(403, 'Forbidden');
  if (!isFile(file)) return refusal(404, 'Asset not found');
  return isContainedRealFile(root, file) ?? refusal(403, 'Forbidden: unsafe asset path');
}

/** Pelm keeps what the user's terminals show in `.agents`, which a foreign project may name as its page's folder. */
function isPrivate(root: string, file: string): boolean {
  const isPelms = (name: string) => name.toLowerCase() === '.agents';
  return namesIn(relative(root, file)).some(isSensitiveName) || namesIn(file).some(isPelms);
}

const namesIn = (path: string) => path.split(/[/\\]/);

function sourceOf(page: string, { folder, entry }: PreviewRoot): string {
  return posix.join(posix.dirname(entry), ...namesIn(relative(folder, page)));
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
