// Deploys of boot images that are cut at a random moment: every live image and every copy has to be whole, and the
// next deploy to succeed.
//   node bench/boot-cuts.mjs [cuts = 200] [boards at once = 4]
import { createHash, randomInt } from 'node:crypto';
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { BoardBox } from '../test/board/box/boardBox.mjs';
import { BOOT_DISKS, BOOT_IMAGES, installBootImages, newBootImage } from '../test/board/box/bootImages.mjs';
import { BoardBackend } from './boardBackend.mjs';
import { onSeveralDesks } from './severalDesks.mjs';

/**
 * Copies lie here under the base name of their image, and an earlier one has `.prev` at its end.
 */
const GOLDEN = '/boot/.ipc-backup';
const COMPONENTS = ['kernel', 'u-boot', 'dtbo-pcie'];

/** Each does its harm, and answers what mends it once the deploy has ended. */
const CUTS = {
  connection: (box) => box.dropConnections(),
  'full disk'(box) {
    const undo = Object.keys(BOOT_DISKS).map((disk) => box.fillDisk(disk, pick([0, 8192, 150_000])));
    return () => undo.map((free) => free());
  },
  async 'killed backend'(_, backend) {
    await backend.kill();
    return () => backend.start();
  },
  async power(box, backend) {
    // The board goes first, so the backend still runs for a moment with its board gone.
    await box.powerOff();
    await backend.kill();
    return () => Promise.all([box.powerOn(), backend.start()]);
  },
};

const pick = (values) => values[randomInt(values.length)];
const digest = (bytes) => createHash('sha256').update(bytes).digest('hex');

const [cuts = 200, boards = 4] = process.argv.slice(2).map(Number);
process.exitCode = await onSeveralDesks(cutDeploys, { cuts, boards });

/**
 * Each round cuts one deploy, checks the images, mends the harm and sends the same request again.
 * `wholeImages` holds the digest of every image handed out so far and only grows, so the checks
 * ask whether a file is whole and not which version it is.
 */
async function cutDeploys() {
  const box = await BoardBox.start({ disks: BOOT_DISKS, oneLogin: true });
  const backend = await new BoardBackend().start();
  const wholeImages = new Set(Object.values(installBootImages(box)).map(digest));
  const deploy = (request) => backend.ask('/api/setup/boot-deploy', request).catch(() => ({}));
  // Runs once before any cut, since `prepare` expects golden copies that it can remove.
  await deploy({ component: 'all' });

  const counts = { failed: 0, faults: 0 };
  // A first guess in milliseconds, which the first whole deploy replaces with its own time.
  let duration = 500;
  for (let round = 0; round < cuts; round += 1) {
    const [name, cut] = Object.entries(CUTS)[round % Object.keys(CUTS).length];
    const request = prepare(box, backend, wholeImages);
    const cutDeploy = deploy(request);
    await sleep(Math.random() * duration);
    const mend = await cut(box, backend);
    if (!(await cutDeploy).ok) counts.failed += 1;
    // Looked at before mending, as the repeated deploy would cover up a torn file.
    const faults = brokenFiles(box, wholeImages);
    await mend?.();

    const started = Date.now();
    const next = await deploy(request);
    duration = Date.now() - started;
    if (!next.ok) faults.push(`the next deploy failed: ${next.error}`);
    // The images are checked a second time because the repeated deploy must leave them whole too.
    for (const fault of [...faults, ...brokenFiles(box, wholeImages)]) {
      counts.faults += 1;
      console.log(`after "${name}": ${fault}`);
    }
  }
  console.log(`${cuts} cuts, ${counts.failed} of which made the deploy fail; ${counts.faults} faults`);
  await backend.kill();
  await box.dispose();
  return counts.faults > 0 ? 1 : 0;
}

/** A custom deploy or a redeploy; now and then the golden copy has to be made first. */
function prepare(box, backend, wholeImages) {
  const component = pick(COMPONENTS);
  // Without `force`, `rmSync` throws if the copy is not there.
  if (randomInt(3) === 0) rmSync(box.path(join(GOLDEN, basename(BOOT_IMAGES[component].path))));
  if (randomInt(2) === 0) return { component };
  const [image, file] = [newBootImage(component), join(backend.data, 'image')];
  // Noted before the deploy starts: a cut may come after the new image is in place, and it must
  // then pass as whole.
  wholeImages.add(digest(image));
  writeFileSync(file, image);
  return { component, file };
}

function brokenFiles(box, wholeImages) {
  const images = Object.values(BOOT_IMAGES);
  // Not every image has a mirror; for those without one the empty list vanishes in `flat()`.
  const needed = ['/boot/Image', ...images.flatMap(({ path, mirror }) => [path, mirror ?? []].flat())];
  const copies = images.flatMap(({ path }) => ['', '.prev'].map((end) => join(GOLDEN, basename(path) + end)));
  const isWhole = (path) => box.has(path) && wholeImages.has(digest(readFileSync(box.path(path))));
  // A live image that is absent is a fault, while a copy is judged only if it exists, since a cut
  // may come before it is made.
  return [...needed, ...copies.filter((path) => box.has(path))]
    .filter((path) => !isWhole(path))
    .map((path) => `${path} is not whole`);
}
