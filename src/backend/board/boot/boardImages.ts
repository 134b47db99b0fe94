/*
 * Keeps a picture of which boot images and golden copies a board holds, with size and digest, and
 * carries out the steps that read or save them. A listing fills the picture with one remote
 * command, and later steps look files up there instead of asking the board again. Failed steps
 * surface as ImageFault, which a caller turns into a refusal in its own words.
 */
import { sha256Text } from '../../../node/digest';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import { refuse } from '../../refusal';
import { TARGET_BOOT_BACKUP_DIR } from '../link/boardPaths';
import { isUnacknowledged, runBinaryPipe, runOnBoard, sshCommand } from '../link/boardShell';
import { ALL_COMPONENTS, type BootComponent, goldenPath } from './components';
import { copyChecked, receiveChecked } from './imageScripts';
import { contentFault, judgedBytes, sizeFault } from './validation';

export interface ImageFile {
  size: number;
  sha256: string;
}

/** A step on an image has failed, and has left every file whole. */
export class ImageFault extends Error {
  constructor(
    reason: UiText,
    readonly isLinkLost = false,
  ) {
    super(String(reason));
  }
}

/** Refuses an operation in its own words when one of its steps fails. */
export function refuseFault(explain: (reason: string) => UiText): (error: unknown) => never {
  // Errors other than ImageFault pass through unchanged, so a refusal raised deeper down keeps its
  // own text.
  return (error) => {
    if (error instanceof ImageFault) refuse(explain(error.message));
    throw error;
  };
}

/** The live images and golden copies of a board, during one operation. */
export class BoardImages {
  /**
   * The map is a snapshot. Saving a copy updates its entry, but replacing a live image does not,
   * so the state after a deploy needs a new listing.
   */
  private constructor(
    readonly sshTarget: string,
    private readonly files: Map<string, ImageFile>,
  ) {}

  static async list(sshTarget: string): Promise<BoardImages> {
    const paths = [
      ...ALL_COMPONENTS.map(({ target_path }) => target_path),
      ...ALL_COMPONENTS.map(goldenPath),
    ];
    const describe = 'echo "$file|$(wc -c < $file)|$(sha256sum < $file)"';
    // The test is negated so that an absent file counts as success: it prints no line, and `at`
    // later answers undefined. With `[ -f ] &&`, a missing last file would fail the whole loop.
    const command = `for file in ${paths.join(' ')}; do [ ! -f $file ] || ${describe}; done`;
    const { rc, stdout, stderr } = await runOnBoard(sshTarget, command, { timeout: 12 });
    if (rc !== 0) refuse(stderr || uiText('Failed to query target boot/kernel status'));
    const files = new Map<string, ImageFile>();
    // Reading from standard input, sha256sum prints "-" after the digest, and the end of the
    // pattern drops it. The line "/boot/a|300|ab12  -" gives the path "/boot/a", size 300 and
    // digest "ab12".
    for (const [, path = '', size, sha256 = ''] of stdout.matchAll(
      /^([^|\n]+)\|([^|\n]*)\|(\w*)[^|\n]*$/gm,
    )) {
      files.set(path, { size: Number(size) || 0, sha256 });
    }
    return new BoardImages(sshTarget, files);
  }

  at(path: string): ImageFile | undefined {
    return this.files.get(path);
  }

  /** A file that is there and looks like an image of this component. */
  async sound(component: BootComponent, path: string): Promise<ImageFile> {
    const file = this.at(path);
    if (!file) throw new ImageFault(uiText('Missing {path}', { path }));
    // The content is fetched only if the size has no fault, so a file of the wrong size costs no
    // second trip to the board.
    const fault =
      sizeFault(component, file.size) ?? contentFault(component, await this.start(component, path));
    if (fault) throw new ImageFault(fault);
    return file;
  }

  private async start(component: BootComponent, path: string): Promise<Buffer> {
    // Not every BusyBox has `head -c`.
    const command = `dd if=${path} bs=${judgedBytes(component)} count=1`;
    const { rc, stdout, stderr } = await runBinaryPipe(sshCommand(this.sshTarget, command), Buffer.alloc(0));
    if (rc !== 0) throw faultOf(rc, String(stderr).trim());
    return stdout;
  }

  async makeLiveImageGolden(component: BootComponent): Promise<void> {
    const live = await this.sound(component, component.target_path);
    const golden = goldenPath(component);
    // The live image has been judged by now, so a damaged one never replaces a golden copy. An
    // equal digest means there is nothing to copy.
    if (this.at(golden)?.sha256 === live.sha256) return;
    await this.saveCopy(component.target_path, golden, live);
  }

  async makeGolden(component: BootComponent, image: Uint8Array): Promise<void> {
    const file = { size: image.length, sha256: sha256Text(image) };
    const golden = goldenPath(component);
    await this.run([`mkdir -p ${TARGET_BOOT_BACKUP_DIR}`, receiveChecked(golden, file.sha256)], 30, image);
    this.files.set(golden, file);
  }

  /** Copies a file into the folder of the backups. */
  async saveCopy(from: string, to: string, file: ImageFile): Promise<void> {
    await this.run([`mkdir -p ${TARGET_BOOT_BACKUP_DIR}`, copyChecked(from, to, file.sha256)], 20);
    // Reached only after the copy succeeded; a failed one leaves the entry as it was.
    this.files.set(to, file);
  }

  /** Runs shell texts until one fails, and answers their output. */
  async run(steps: string[], timeout: number, input?: Uint8Array): Promise<string> {
    // One time limit covers all the steps together.
    const { rc, stdout, stderr } = await runOnBoard(this.sshTarget, steps.join(' && '), { timeout, input });
    if (rc !== 0) throw faultOf(rc, stderr || stdout);
    return stdout;
  }
}

const faultOf = (rc: number, text: string) =>
  new ImageFault(text || `exit status ${rc}`, isUnacknowledged(rc));
