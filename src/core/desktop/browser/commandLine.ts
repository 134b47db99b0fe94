import type { DesktopOptions } from '../types';

/**
 * Arguments for the browser that the application talks to. It brings up its first window while the application still
 * gets ready.
 */
export function browserArguments(options: DesktopOptions, firstPage: string): string[] {
  const { headless, remoteDebuggingPort } = options;
  return [
    '--remote-debugging-pipe',
    ...(headless ? ['--headless=new', '--no-startup-window'] : [`--app=${firstPage}`]),
    // It stays when its last window closes: whether that ends the application is not the browser's affair.
    '--keep-alive-for-test',
    ...commonArguments(options),
    `--class=${options.className}`,
    '--disable-background-timer-throttling',
    // The second one asks the browser's maker what a form's fields are for, also those for keys.
    '--disable-features=Translate,AutofillServerCommunication',
    // Else a page in a frame can take the keyboard, and with it what the user types into a terminal.
    '--enable-features=BlockingFocusWithoutUserActivation',
    '--disable-quic',
    '--no-first-run',
    '--no-default-browser-check',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    ...(remoteDebuggingPort === undefined ? [] : [`--remote-debugging-port=${remoteDebuggingPort}`]),
  ];
}

/** Arguments for a later start, which only asks the running browser for a window. */
export function laterStartArguments(options: DesktopOptions, url: string): string[] {
  return [...commonArguments(options), `--app=${url}`];
}

function commonArguments({ profileDir }: DesktopOptions): string[] {
  return [`--user-data-dir=${profileDir}`, ...sandboxArguments(), ...displayArguments()];
}

/** The browser refuses its sandbox to root; without the second switch a warning bar appears in each window. */
function sandboxArguments(): string[] {
  return process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
}

/** In a Wayland session positions are ignored and a minimised window does not come back; X11 windows obey. */
function displayArguments(): string[] {
  const { WAYLAND_DISPLAY, DISPLAY } = process.env;
  return process.platform === 'linux' && WAYLAND_DISPLAY && DISPLAY ? ['--ozone-platform=x11'] : [];
}
