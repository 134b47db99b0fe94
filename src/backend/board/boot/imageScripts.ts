// Shell texts that replace a boot image. Whenever the link, the disk or the power fails, the file is the old one or
// the new one: the content gets a temporary name, reaches the disk, shows its digest, and only then takes the place.
// The paths come from the table of components, and need no quotes.
import { posix } from 'node:path';
import { flush, hasDigest } from '../link/upload';
import type { BootComponent } from './components';

export const stagingPath = (path: string) => `${path}.staging`;

export const copyChecked = (from: string, to: string, sha256: string) =>
  replaceChecked(to, sha256, `rm -f ${stagingPath(to)} && cat ${from} > "$new"`);

/** Takes the content from standard input. */
export const receiveChecked = (to: string, sha256: string) => replaceChecked(to, sha256, 'cat > "$new"');

/** Takes the upload that waits under the staging name. */
export const activateChecked = (to: string, sha256: string) =>
  replaceChecked(to, sha256, `mv -f ${stagingPath(to)} "$new"`);

/** The temporary name is this shell's alone: the shell of a lost connection may still be at work. */
function replaceChecked(path: string, sha256: string, fill: string): string {
  const steps = [
    `rm -f ${stagingPath(path)}.*`,
    fill,
    flush('"$new"'),
    `{ ${hasDigest('"$new"', sha256)} || ! echo "SHA-256 mismatch: ${path}" >&2; }`,
    `mv -f "$new" ${path}`,
    flush(`${path} ${posix.dirname(path)}`),
  ];
  return `(new=${stagingPath(path)}.$$; ${steps.join(' && ')} || { rm -f "$new"; exit 1; })`;
}

/** The steps that bring a component's link and mirror in line with its new live image. */
export function followLiveImage(component: BootComponent, sha256: string): string[] {
  const { name, target_path, symlink_path: link, mirror_path: mirror } = component;
  return [
    // `ln -f` alone would leave a moment without any link.
    ...(link
      ? [
          `ln -sf ${name} ${stagingPath(link)}`,
          `mv -f ${stagingPath(link)} ${link}`,
          flush(posix.dirname(link)),
        ]
      : []),
    ...(mirror ? [copyChecked(target_path, mirror, sha256)] : []),
  ];
}
