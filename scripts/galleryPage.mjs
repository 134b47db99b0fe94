// Bundles one gallery page into a temporary folder.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from 'esbuild';

/**
 * The names must match the entry points below: `page` becomes page.js and page.css, `chineseFont`
 * becomes chineseFont.css. The script comes after the root element, so that it finds it.
 */
const DOCUMENT =
  '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="chineseFont.css"><link rel="stylesheet" href="page.css"><div id="root"></div><script src="page.js"></script>';

/** The page's address, and what removes it again. */
export async function buildGalleryPage(entry) {
  const folder = mkdtempSync(join(tmpdir(), 'gallery-'));
  await build({
    entryPoints: { page: entry, chineseFont: 'src/ui/chineseFont.css' },
    outdir: folder,
    bundle: true,
    format: 'iife',
    jsx: 'automatic',
    loader: { '.woff2': 'file', '.woff': 'empty' },
    logLevel: 'warning',
  });
  const page = join(folder, 'index.html');
  writeFileSync(page, DOCUMENT);
  // The folder holds all that the page loads, so it must stay until the browser is done with it.
  return { url: pathToFileURL(page).href, remove: () => rmSync(folder, { recursive: true }) };
}
