/*
 * Replaces boot images on the board, either one component from a local file or a selection from
 * its golden copies. Both ways hold the board alone, demand verified silicon, and list the images
 * once before they change anything. Golden copies are completed before a live image is touched, so
 * that the state before the deploy can still be saved. New content is staged or copied under
 * another name, checked by digest and then moved into place, after which the component's link and
 * mirror follow.
 */
import { readFile, stat } from 'node:fs/promises';
import { basename, posix, resolve } from 'node:path';
import { uiText } from '../../../shared/language/authoredText';
import { expandHome } from '../../paths/expandHome';
import { isFile } from '../../paths/fileTests';
import { Refusal, refuse } from '../../refusal';
import { aloneOnFoundBoard } from '../link/boardLock';
import { runOnBoard } from '../link/boardShell';
import { uploadStaged } from '../link/upload';
import { BoardImages, ImageFault, refuseFault } from './boardImages';
import { ALL_COMPONENTS, type BootComponent, componentNamed, componentsOf, goldenPath } from './components';
import { activateChecked, copyChecked, followLiveImage, stagingPath } from './imageScripts';
import { hostCopyPath } from './status';
import { sizeFault, validate_boot_artifact } from './validation';

export interface BootDeployRequest {
  component?: string | null;
  local_file?: string | null;
}

/** Puts an image of this computer in the place of one component; without a file, brings golden copies back. */
export function boot_deploy(request: BootDeployRequest | string = {}, file?: string | null) {
  // The second parameter counts only beside a string; an object brings its own local_file.
  const { component, local_file } =
    typeof request === 'string' ? { component: request, local_file: file } : request;
  const work = { name: 'deploy of boot images', seconds: 120 };
  return aloneOnFoundBoard(work, async ({ ssh_target, silicon_gp_sr1_verified }) => {
    if (!silicon_gp_sr1_verified) {
      refuse(
        uiText('ANTI-BRICK BLOCK: Could not verify AM64x SR1.0 GP silicon JTAGID[0x0bb3802f] on target.'),
      );
    }
    // An empty component also means "all". Together with a file that is refused, since "all" is no
    // component's key.
    const selection = component || 'all';
    return local_file ? deployCustom(ssh_target, selection, local_file) : redeploy(ssh_target, selection);
  });
}

async function deployCustom(sshTarget: string, key: string, file: string) {
  const keys = ALL_COMPONENTS.map(({ key }) => key).join(', ');
  // Names of groups, such as "bootloader", are refused too: one file can replace only one
  // component.
  const component =
    componentNamed(key) ??
    refuse(uiText('When --file is specified, --component must be one of: {keys}', { keys }));
  const { name, target_path } = component;
  // The file is judged before the listing and the seeding, so an unsuitable one leaves the board's
  // images as they are.
  const { image, validation } = await readImage(component, resolve(expandHome(file)));

  const images = await BoardImages.list(sshTarget);
  await seedGoldenCopies(images, ALL_COMPONENTS);
  const previous = `${goldenPath(component)}.prev`;
  const sha256 = await activate(images, component, image, previous).catch(
    refuseFault((reason) => uiText('Failed to activate {name}: {reason}', { name, reason })),
  );
  // The listing does not cover ".prev" files. An entry exists only if this deploy has just saved
  // one, so the answer is null when the component had no live image.
  const previous_backup = images.at(previous) ? previous : null;
  const deployed = {
    component: key,
    name,
    target_path,
    size: image.length,
    sha256,
    validation,
    previous_backup,
  };
  return { ok: true as const, mode: 'custom_file_deploy', deployed: [deployed] };
}

async function readImage(component: BootComponent, path: string) {
  if (!isFile(path)) refuse(uiText('Local file not found: {path}', { path }));
  // The image of a whole card, chosen by mistake, is not read first.
  const wrongSize = sizeFault(component, (await stat(path)).size);
  if (wrongSize) refuse(wrongSize);
  const image = await readFile(path);
  const [isValid, validation] = validate_boot_artifact(component.key, image, basename(path));
  return isValid ? { image, validation } : refuse(validation);
}

/** Answers the digest of the image that is live then. */
async function activate(images: BoardImages, component: BootComponent, image: Buffer, previous: string) {
  const { name, target_path } = component;
  const live = images.at(target_path);
  // Where the partition is not mounted, the upload would make its folder, and go nowhere.
  if (!live) await images.run([`cd ${posix.dirname(target_path)}`], 8);

  const staging = stagingPath(target_path);
  const { ok, hostSha256, boardSha256 } = await uploadStaged(images.sshTarget, image, staging, {
    timeout: 60,
  });
  if (!ok) {
    const values = { name, expected: hostSha256, got: boardSha256 };
    refuse(uiText('Staging SHA-256 mismatch for {name}: expected {expected}, got {got}', values));
  }
  try {
    // Must come before the activation, which overwrites the source of this copy. The listed digest
    // is checked while copying, so a live image that has changed since then stops the deploy here.
    // Each deploy replaces the ".prev" file of the one before.
    if (live) await images.saveCopy(target_path, previous, live);
    await images.run(
      [activateChecked(target_path, hostSha256), ...followLiveImage(component, hostSha256)],
      15,
    );
  } catch (error) {
    // The exit status is not looked at: the error that led here is the one to report.
    await runOnBoard(images.sshTarget, `rm -f ${staging}`, { timeout: 5 });
    throw error;
  }
  return hostSha256;
}

async function redeploy(sshTarget: string, selection: string) {
  const components = componentsOf(selection);
  if (components.length === 0) refuse(uiText("Unknown component '{selection}'", { selection }));
  const images = await BoardImages.list(sshTarget);
  // The selected components are left out because restoreGolden provides their copies itself, and
  // there a failure has to stop the deploy instead of being passed over.
  const others = ALL_COMPONENTS.filter((component) => !components.includes(component));
  await seedGoldenCopies(images, others);

  const deployed = [];
  // One after the other, in the order of the table. A failure ends the loop, and components
  // already restored keep their golden image.
  for (const component of components) {
    const { key, name, target_path, official_sha256 } = component;
    const sha256 = await restoreGolden(images, component).catch(
      refuseFault((reason) => uiText('Failed to re-deploy {name}: {reason}', { name, reason })),
    );
    deployed.push({
      component: key,
      name,
      target_path,
      sha256,
      matches_official: sha256 === official_sha256,
    });
  }
  return { ok: true as const, mode: 'golden_redeploy', target_group: selection, deployed };
}

/** Answers the digest of the image that is live then. */
async function restoreGolden(images: BoardImages, component: BootComponent): Promise<string> {
  await ensureGoldenCopy(images, component);
  const [golden, live] = [goldenPath(component), component.target_path];
  // The golden copy is judged before it overwrites anything: its presence in the listing says
  // nothing about its content.
  const { sha256 } = await images.sound(component, golden);
  const steps = [copyChecked(golden, live, sha256), ...followLiveImage(component, sha256)];
  const output = await images.run([...steps, `echo "DEPLOYED_SHA=$(sha256sum < ${live})"`], 25);
  // The digest is read back from the live path after all steps. Output without the marker gives
  // undefined, which counts as a mismatch as well.
  if (/DEPLOYED_SHA=(\w*)/.exec(output)?.[1] !== sha256) throw new ImageFault(output);
  return sha256;
}

/** A precaution for later days: a component that cannot have its copy does not hold up the deploy. */
async function seedGoldenCopies(images: BoardImages, components: readonly BootComponent[]): Promise<void> {
  for (const component of components) {
    try {
      await ensureGoldenCopy(images, component);
    } catch (error) {
      // A Refusal comes from readImage when this computer's copy does not pass; the next component
      // is still tried.
      if (!(error instanceof ImageFault || error instanceof Refusal)) throw error;
      // With the link gone, the remaining components would fail in the same way. The caller goes
      // on, and its own next step on the board reports the loss.
      if (error instanceof ImageFault && error.isLinkLost) return;
    }
  }
}

/** This computer's copy goes first: the live image may be the very one that is to be repaired. */
async function ensureGoldenCopy(images: BoardImages, component: BootComponent): Promise<void> {
  // An existing golden copy is kept even if this computer's copy differs from it.
  if (images.at(goldenPath(component))) return;
  const hostCopy = hostCopyPath(component);
  // A host copy that fails validation raises a refusal; the live image is not taken in its stead.
  if (isFile(hostCopy)) await images.makeGolden(component, (await readImage(component, hostCopy)).image);
  else await images.makeLiveImageGolden(component);
}
