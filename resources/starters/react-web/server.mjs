/*
 * Writes a static page into target/ that names the platform and the length of src/App.tsx; the
 * component itself is not rendered. The source is read first, so a missing one stops the run
 * before anything is written.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';

const bundle = 'target/desktop-web-bundle.html';
const platform = `OS=${process.platform} ARCH=${process.arch}`;

const app = readFileSync('src/App.tsx', 'utf8');
mkdirSync('target', { recursive: true });
writeFileSync(
  bundle,
  `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <title>Desktop TS + React Web</title>
    <style>
      body { margin: 32px; background: #FAF8F5; color: #282C33; font-family: system-ui; }
    </style>
  </head>
  <body>
    <h1>Kest · TypeScript + React (Web Server + Web Page)</h1>
    <pre>${platform} App.tsx=${app.length}B</pre>
  </body>
</html>
`,
);
console.log(`[Kest · TS + React Web Server] Built ${bundle} on ${platform}`);
console.error('NOTE This first source starts no server yet, it only writes the page.');
