/*
 * Checks how boot images are backed up, replaced and restored on a board in a box, where a mistake
 * would leave a real board unable to start. `deploy` puts an image into the data folder of this
 * computer and hands over its path; without an image, the saved copies are what gets deployed. The
 * tests then read the board's files directly and compare digests with those of `factory`, the
 * images that the board began with.
 */
import { readdirSync, readFileSync, readlinkSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { boot_backup } from '../../src/backend/board/boot/backup';
import { boot_deploy } from '../../src/backend/board/boot/deploy';
import { boot_status } from '../../src/backend/board/boot/status';
import { hostBootBackupDir } from '../../src/backend/board/link/boardPaths';
import { backendState } from '../../src/backend/context';
import { projectTree } from '../../src/backend/paths/projectTree.fixture';
import { sha256Text } from '../../src/node/digest';
import { withLanguageMetadata } from '../../src/shared/language/authoredText';
import { BoardBox } from './box/boardBox.mjs';
import { BOOT_DISKS, installBootImages, newBootImage } from './box/bootImages.mjs';

const CARD = '/run/media/mmcblk1p1';
const GOLDEN = '/boot/.ipc-backup';
const OVERLAY = 'k3-am64-phyboard-electra-rdk-pcie-usb2.dtbo';

let box: BoardBox;
let factory: Record<string, Buffer>;
// The images are random behind their headers, so a digest tells exactly which one is in a place.
// Vitest runs the returned function after the test.
beforeEach(async () => {
  box = await BoardBox.start({ disks: BOOT_DISKS, oneLogin: true });
  factory = installBootImages(box);
  backendState.DATA_DIR = projectTree({});
  return () => box.dispose();
});

const digestAt = (path: string) => sha256Text(readFileSync(box.path(path)));
const factoryDigest = (key: string) => sha256Text(factory[key] ?? '');
/**
 * Looks for staging files by name in the three folders that images are written to. `readdirSync`
 * throws for a missing folder, so the golden one must exist by then.
 */
const leftovers = () =>
  ['/boot', GOLDEN, CARD]
    .flatMap((folder) => readdirSync(box.path(folder)))
    .filter((name) => /staging/.test(name));

async function deploy(component: string, image?: Buffer, name = 'image') {
  const local_file = image && join(backendState.DATA_DIR, name);
  if (image && local_file) writeFileSync(local_file, image);
  return withLanguageMetadata(await boot_deploy({ component, local_file }));
}

test('a custom image goes live with its link and mirror, and the golden ones come back', async () => {
  const [kernel, overlay] = [newBootImage('kernel'), newBootImage('dtbo-pcie')];
  expect(await deploy('kernel', kernel)).toMatchObject({
    ok: true,
    deployed: [{ sha256: sha256Text(kernel), previous_backup: `${GOLDEN}/Image-5.10.120.prev` }],
  });
  expect(await deploy('dtbo-pcie', overlay)).toMatchObject({ ok: true });
  expect(readlinkSync(box.path('/boot/Image'))).toBe('Image-5.10.120');
  expect(digestAt('/boot/Image')).toBe(sha256Text(kernel));
  expect(digestAt(`${GOLDEN}/Image-5.10.120.prev`)).toBe(factoryDigest('kernel'));
  expect(digestAt(`${CARD}/${OVERLAY}`)).toBe(sha256Text(overlay));

  // The `dtb` was not deployed before, yet it belongs to the group and is written too. No random
  // image can match an official one.
  const keys = ['kernel', 'dtb', 'dtbo-pcie', 'dtbo-uart3'];
  expect(await deploy('kernel-all')).toMatchObject({
    mode: 'golden_redeploy',
    deployed: keys.map((key) => ({ component: key, sha256: factoryDigest(key), matches_official: false })),
  });
  expect(digestAt(`${CARD}/${OVERLAY}`)).toBe(factoryDigest('dtbo-pcie'));
  expect(leftovers()).toEqual([]);
});

test('what could stop the board from starting is refused before anything is written', async () => {
  const refusal = async (...request: Parameters<typeof deploy>) => {
    const answer = await deploy(...request);
    return answer.ok ? 'deployed' : answer.error;
  };
  expect(await refusal('tiboot3', newBootImage('tiboot3'), 'tiboot3-HS-FS.bin')).toMatch(
    /^ANTI-BRICK BLOCK: 'tiboot3/,
  );
  // One file cannot stand for a whole group, so a single component has to be named.
  expect(await refusal('all', newBootImage('dtb'))).toMatch(/must be one of: tiboot3, tispl, u-boot/);
  // Plain objects inherit a `constructor`, so a lookup that did not ask for own keys would find
  // something here.
  expect(await refusal('constructor')).toBe("Unknown component 'constructor'");
  // A `dmesg` that prints nothing leaves no evidence of the silicon, and that alone has to stop
  // the deploy.
  box.write('/bin/dmesg', 'true');
  expect(await refusal('all')).toMatch(/^ANTI-BRICK BLOCK: Could not verify/);
  expect(box.has(GOLDEN)).toBe(false);
  expect(await boot_status()).toMatchObject({ ok: true, silicon_gp_sr1_verified: false });
});

test("a damaged image never becomes golden, and this computer's copy repairs it", async () => {
  // Eight images are installed and seven reach this computer: the kernel, by far the largest, is
  // left out.
  const backup = await boot_backup();
  expect(backup).toMatchObject({ ok: true, backed_up_to_host: { length: 7 } });
  expect(readdirSync(hostBootBackupDir())).not.toContain('Image-5.10.120');

  // The size is right and the bytes are all zero, so the header is what gives it away. The golden
  // copy from the first backup must survive the failed second one.
  box.write(`${CARD}/tispl.bin`, Buffer.alloc(100_000));
  expect(withLanguageMetadata(await boot_backup())).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Target backup failed: Invalid tispl.bin magic 00000000/),
  });
  expect(digestAt(`${GOLDEN}/tispl.bin`)).toBe(factoryDigest('tispl'));

  // It looks right, and is not the saved one.
  box.write(`${CARD}/tispl.bin`, newBootImage('tispl'));
  // Without the golden folder, the copy on this computer is the one source left for the factory
  // image.
  rmSync(box.path(GOLDEN), { recursive: true });
  expect(await deploy('tispl')).toMatchObject({ ok: true });
  expect(digestAt(`${CARD}/tispl.bin`)).toBe(factoryDigest('tispl'));

  // Here the header is intact and the size is wrong: 5000 bytes instead of 100,000. The live image
  // must stay as it was.
  box.write(`${GOLDEN}/tispl.bin`, newBootImage('tispl').subarray(0, 5000));
  expect(await deploy('tispl')).toMatchObject({
    ok: false,
    error: expect.stringContaining('Size 5000 bytes'),
  });
  expect(digestAt(`${CARD}/tispl.bin`)).toBe(factoryDigest('tispl'));
});

test('on a full disk the live image stays, and no part of a copy is left', async () => {
  // The golden folder is on `/boot`, and 50,000 free bytes cannot hold a `u-boot` of 200,000. The
  // live image is on the card, which still has room.
  const free = box.fillDisk('/boot', 50_000);
  expect(await deploy('u-boot', newBootImage('u-boot'))).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Failed to activate u-boot.img: .*No space/),
  });
  expect(digestAt(`${CARD}/u-boot.img`)).toBe(factoryDigest('u-boot'));
  expect(box.has(`${GOLDEN}/u-boot.img`)).toBe(false);
  expect(leftovers()).toEqual([]);
  free();
  expect(await deploy('u-boot', newBootImage('u-boot'))).toMatchObject({ ok: true });
});
