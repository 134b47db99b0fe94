/*
 * Saves the live boot images in two passes: first as golden copies on the board, then as files in
 * this computer's backup folder. A single listing of the board, taken at the start, supplies the
 * digests for both passes. The first failure ends the operation, and copies made before it stay.
 */
import { sha256Text } from '../../../node/digest';
import { replaceFile } from '../../../node/replaceFile';
import { uiText } from '../../../shared/language/authoredText';
import { refuse } from '../../refusal';
import { aloneOnFoundBoard } from '../link/boardLock';
import { runBinaryPipe, sshCommand } from '../link/boardShell';
import { BoardImages, refuseFault } from './boardImages';
import { ALL_COMPONENTS, type BootComponent } from './components';
import { boot_status, hostCopyPath } from './status';

/** Makes the images that are live now the golden ones, on the board and on this computer. */
export function boot_backup(include_kernel_host_copy = false) {
  return aloneOnFoundBoard({ name: 'backup of boot images', seconds: 120 }, async ({ ssh_target }) => {
    const images = await BoardImages.list(ssh_target);
    for (const component of ALL_COMPONENTS) {
      await images
        .makeLiveImageGolden(component)
        .catch(refuseFault((reason) => uiText('Target backup failed: {reason}', { reason })));
    }
    const backed_up_to_host = [];
    for (const component of ALL_COMPONENTS) {
      // Without the flag the kernel still gets its golden copy on the board; only the download is
      // left out.
      if (component.key === 'kernel' && !include_kernel_host_copy) continue;
      backed_up_to_host.push(await copyToHost(component, images));
    }
    return { ...(await boot_status()), backed_up_to_host };
  });
}

async function copyToHost(component: BootComponent, images: BoardImages) {
  const { key, name, target_path } = component;
  const command = sshCommand(images.sshTarget, `cat ${target_path}`);
  const { rc, stdout: image } = await runBinaryPipe(command, Buffer.alloc(0), 30);
  const sha256 = sha256Text(image);
  // An image that has changed since the listing, or arrived cut short, is refused here, before the
  // older copy on this computer is replaced.
  if (rc !== 0 || sha256 !== images.at(target_path)?.sha256) {
    refuse(uiText('Failed to download {name} from target', { name }));
  }
  await replaceFile(hostCopyPath(component), image);
  return { key, name, size: image.length, sha256 };
}
