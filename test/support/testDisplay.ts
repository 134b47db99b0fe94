import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { promisify } from 'node:util';
import { vi } from 'vitest';
import { PATIENCE } from '../shell/application';

// Without auto-repeat: on a busy machine a key can stay down for long.
const SERVER = ['-displayfd', '1', '-nolisten', 'tcp', '-r'];

/**
 * A screen of its own for the tests of one file, with a window manager. Programs that this process starts from now
 * on show their windows there.
 */
export async function openTestDisplay(size = '1600x1000'): Promise<TestDisplay> {
  const server = spawn('Xvfb', [...SERVER, '-screen', '0', `${size}x24`], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const [number] = await once(server.stdout, 'data');
  process.env.DISPLAY = `:${String(number).trim()}`;
  delete process.env.WAYLAND_DISPLAY;
  const manager = spawn('openbox', ['--startup', 'echo ready'], { stdio: ['ignore', 'pipe', 'ignore'] });
  await once(manager.stdout, 'data');
  return new TestDisplay([manager, server]);
}

export class TestDisplay {
  constructor(private readonly programs: ChildProcess[]) {}

  /** Real input, such as ('key', 'ctrl+n') or ('mousemove', '10', '20', 'click', '1'). */
  async input(...args: string[]): Promise<string> {
    return (await promisify(execFile)('xdotool', args)).stdout.trim();
  }

  /** Waits for a visible window, such as ('--name', '^Title$'). A search fails while another window goes away. */
  findWindow(...which: string[]): Promise<string> {
    const search = () => this.input('search', '--onlyvisible', ...which).catch(() => '');
    return vi.waitUntil(search, PATIENCE);
  }

  async close(): Promise<void> {
    for (const program of this.programs) {
      const exited = once(program, 'exit');
      program.kill();
      await exited;
    }
  }
}
