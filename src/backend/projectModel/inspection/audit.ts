import { extname, relative } from 'node:path';
import { type UiText, uiText } from '../../../shared/language/authoredText';
import { auditedText, importsC } from '../discovery/auditedFiles';

/** What the text of a project's first files tells about the code. */
export interface Audit {
  /** Words for what the code works with, such as "leds". */
  peripherals: ReadonlySet<string>;
  requiresDisplay: boolean;
  dynamicLibraries: boolean;
  endlessLoop: boolean;
  usesCgo: boolean;
  /** The first C source of a kernel module. */
  moduleSource?: string;
  /** Places that name device paths of other boards, each with what the path is here. */
  foreignPaths: string[];
  /** Places that use interfaces which the board leaves switched off. */
  disabledInterfaces: string[];
}

const MAX_FILES = 120;
const MAX_BYTES = 256_000;
const MAX_FOREIGN_PATHS = 6;
const MAX_DISABLED_INTERFACES = 4;

const PERIPHERAL_WORDS: [peripheral: string, words: string[]][] = [
  ['leds', ['/sys/class/leds', 'pca953x', 'user-led', 'rgb-red', 'rgb-green', 'rgb-blue']],
  ['i2c', ['/dev/i2c-', 'I2C_SLAVE', 'i2c_smbus', 'linux/i2c', 'i2cdev']],
  ['can', ['can0', 'PF_CAN', 'AF_CAN', 'can_frame', 'socketcan']],
  ['buttons', ['/dev/input/event', 'gpio-keys', 'EV_KEY']],
  ['watchdog', ['/dev/watchdog', 'WDIOC_']],
  ['remoteproc', ['/sys/class/remoteproc', 'remoteproc', 'rpmsg']],
  ['uart', ['/dev/ttyS', '/dev/ttyUSB', '/dev/ttyAMA', 'termios', 'B115200']],
  ['spi', ['/dev/spidev', 'SPI_IOC_']],
  ['gpio', ['/dev/gpiochip', 'libgpiod', '/sys/class/gpio']],
  [
    'display',
    [
      'slint::',
      'eframe::',
      'egui::',
      '#include <gtk/',
      'QApplication',
      'SDL_Init',
      'wayland-client',
      'lvgl.h',
      'XOpenDisplay',
      '/dev/dri/',
      '/dev/fb0',
      'BrowserWindow',
      'react-dom',
    ],
  ],
];

const LIBRARY_WORDS = ['dlopen(', '-ludev', '-lgpiod', '-lasound', '-lsystemd', 'openssl-sys', 'libudev-sys'];

const SERVER_WORDS = ['ListenAndServe', 'TcpListener::bind', 'axum::serve', 'actix_web', 'sigaction(SIGTERM'];
const ENDLESS_LOOP = /while\s*\(\s*(?:1|true)\s*\)|\bloop\s*\{|\bfor\s*\{\s*\n/;

const KERNEL_MODULE_WORDS = ['MODULE_LICENSE(', '<linux/module.h>'];

/** Device paths of other boards, and the message that says what they are on the reference board. */
const FOREIGN_PATHS: [path: RegExp, suggestion: UiText][] = [
  [/\/dev\/i2c-[01](?!\w)/, uiText('AM64x SOM/Carrier I²C uses /dev/i2c-2 and /dev/i2c-3')],
  [
    /\/dev\/tty(AMA|USB)\d/,
    uiText('AM64x onboard UART uses /dev/ttyS2 (check USB adapter numbering if applicable)'),
  ],
  [/\beth0\b/, uiText('phyBOARD-AM64x ALPHA default network interface is eth2 (ICSSG0)')],
];
const DISABLED_INTERFACE = /\/dev\/(spidev\d|iio:device)/;

/** Reads the sources in the order in which they were found. What is too large or unreadable is passed over. */
export async function auditSources(folder: string, files: readonly string[]): Promise<Audit> {
  const peripherals = new Set<string>();
  const audit: Audit = {
    peripherals,
    requiresDisplay: false,
    dynamicLibraries: false,
    endlessLoop: false,
    usesCgo: false,
    foreignPaths: [],
    disabledInterfaces: [],
  };
  for (const file of files.slice(0, MAX_FILES)) {
    const text = await auditedText(file, MAX_BYTES);
    if (text === undefined) continue;
    const names = (words: string[]) => words.some((word) => text.includes(word));
    for (const [peripheral, words] of PERIPHERAL_WORDS) if (names(words)) peripherals.add(peripheral);
    audit.dynamicLibraries ||= names(LIBRARY_WORDS);
    audit.endlessLoop ||= names(SERVER_WORDS) || ENDLESS_LOOP.test(text);
    audit.usesCgo ||= importsC(file, text);
    const path = relative(folder, file).replaceAll('\\', '/');
    if (extname(file) === '.c' && names(KERNEL_MODULE_WORDS)) audit.moduleSource ??= path;
    noteDevicePaths(path, text, audit);
  }
  audit.requiresDisplay = peripherals.has('display');
  return audit;
}

function noteDevicePaths(file: string, text: string, { foreignPaths, disabledInterfaces }: Audit): void {
  if (!/\/dev\/|eth0/.test(text)) return;
  for (const [index, line] of text.split('\n').entries()) {
    const place = `${file}:${index + 1}`;
    for (const [path, suggestion] of FOREIGN_PATHS) {
      if (foreignPaths.length < MAX_FOREIGN_PATHS && path.test(line)) {
        foreignPaths.push(`${place} (${suggestion})`);
      }
    }
    if (disabledInterfaces.length < MAX_DISABLED_INTERFACES && DISABLED_INTERFACE.test(line)) {
      disabledInterfaces.push(place);
    }
  }
}
