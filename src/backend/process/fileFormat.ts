import { open } from 'node:fs/promises';
import { COMMAND_CODES } from '../../node/process/commandResult';
import { runCommand } from '../../node/process/runCommand';

/** What kind of file a build made, in the words of the program `file`. */
export async function describeFileFormat(path: string): Promise<string> {
  const { rc, stdout } = await runCommand(['file', '-b', path], { timeout: 5 });
  return rc === COMMAND_CODES.notFound ? formatOfFile(path) : stdout;
}

export async function formatOfFile(path: string): Promise<string> {
  return formatOfHeader(await readStart(path));
}

/** The same in short, for hosts without that program. */
export function formatOfHeader(header: Buffer): string {
  const magic = header.toString('latin1', 0, 4);
  if (magic === '\x7fELF') {
    const bits = header[4] === 2 ? 64 : 32;
    const machine = header[5] === 2 ? header.readUInt16BE(18) : header.readUInt16LE(18);
    return `ELF ${bits}-bit, ${ELF_MACHINES.get(machine) ?? 'unknown machine'}`;
  }
  if (magic === '\xcf\xfa\xed\xfe') return 'Mach-O 64-bit executable';
  if (magic.startsWith('MZ')) return 'PE32 executable, for MS Windows';
  return 'data';
}

const ELF_MACHINES = new Map([
  [0x03, 'Intel 80386'],
  [0x28, 'ARM'],
  [0x3e, 'x86-64'],
  [0xb7, 'ARM aarch64'],
  [0xf3, 'RISC-V'],
]);

const MACHINE_NAMES: Partial<Record<NodeJS.Architecture, string>> = {
  x64: 'x86-64',
  arm64: 'aarch64',
  riscv64: 'RISC-V',
};

/** Whether this computer can start a program of that format. A shell would read a foreign one as a script. */
export function isForThisMachine(format: string): boolean {
  if (process.platform === 'darwin') return format.includes('Mach-O');
  const machine = MACHINE_NAMES[process.arch] ?? '';
  return process.platform === 'linux' && format.includes('ELF 64-bit') && format.includes(machine);
}

/** The name of what the system starts a program with, which tells its C library; a static one has none. */
export async function loaderOf(path: string): Promise<string | undefined> {
  const start = await readStart(path, 4096);
  return /\/(ld-[\w.-]+)/.exec(start.toString('latin1'))?.[1];
}

async function readStart(path: string, length = 64): Promise<Buffer> {
  const file = await open(path);
  try {
    const header = Buffer.alloc(length);
    await file.read(header, 0, header.length, 0);
    return header;
  } finally {
    await file.close();
  }
}
