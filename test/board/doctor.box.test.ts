/*
 * Walks through the Hardware Doctor's setup page in a browser, with a hub service connected to a
 * board box that has boot disks. The steps build on each other: the board is found first, then its
 * LEDs and a language are tried, and last its boot images are backed up, rewritten and protected
 * from a wrong file.
 */
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { eventually, HubService } from '../hub/hubService';
import { BoardBox } from './box/boardBox.mjs';
import { BOOT_DISKS, installBootImages, newBootImage } from './box/bootImages.mjs';
import { setLeds, workbenchRoot } from './workbenchRoot';

test('the Hardware Doctor finds the board, proves a language on it and guards its boot images', async () => {
  const box = await BoardBox.start({ disks: BOOT_DISKS, oneLogin: true });
  onTestFinished(() => box.dispose());
  installBootImages(box);
  setLeds(box, 0, 0, 0, 255, 255);
  const { root, PATH } = workbenchRoot();
  const hub = await HubService.start({ KEST_REPO_ROOT: root, PATH });
  onTestFinished(() => hub.end());
  const page = await hub.newPage();
  const press = async (button: string, outcome: string) => {
    // A timeout of 0 sets no limit on this wait, so a slow step is bounded by the test's own time
    // limit.
    await page.click(`#${button}`);
    await page.getByText(outcome).waitFor({ timeout: 0 });
  };

  // A busy machine can miss the board's greeting, and the Doctor looks only once.
  await eventually(async () => {
    // Each attempt loads the page anew, which makes the Doctor look again, and the filter waits
    // until the badge has left 'CHECKING'.
    await page.goto(`${hub.address}?persona=kest-arm&view=setup`);
    return page.locator('#badgeStep1').filter({ hasNotText: 'CHECKING' }).innerText();
  }).toBe('PASS · Connected');
  expect(await page.locator('#badgeStep3').innerText()).toBe('PASS · Injected');
  await press('btnBlink', 'RGB LED identification completed');

  await page.selectOption('#selToolchainLang', 'rust');
  await press('btnSetupToolchain', 'Not ready to build for the board: Rust');
  await page.selectOption('#selToolchainLang', 'c');
  await press('btnTestLangDeploy', 'SHA-256 and LED readback passed');

  await press('btnBootBackup', 'golden backups completed');
  await press('btnRedeployBootloader', 'verified bootloader (4 files)');
  box.write('/tmp/tiboot3-hsfs.bin', newBootImage('tiboot3'));
  await page.selectOption('#selBootComp', 'tiboot3');
  // The field takes a path on this computer, so the box's root is put before the board's path.
  await page.fill('#inpBootFile', join(box.root, 'tmp/tiboot3-hsfs.bin'));
  await press('btnDeployCustomBoot', 'ANTI-BRICK BLOCK');
  expect(await page.locator('#bootTableBox tbody tr').first().innerText()).toContain('Target · Host');
});
