/*
 * Searches source texts for telltale words and sums them up in four flags for the whole folder. A
 * flag only ever turns from false to true, so one matching file is enough and the order of the
 * files read does not matter.
 */
import { auditedText, importsC } from './auditedFiles';

/** What the sources of a folder show about the programs in it. */
export interface SourceSignals {
  boardHardware: boolean;
  service: boolean;
  gui: boolean;
  cgo: boolean;
}

const MAX_FILES = 50;
const MAX_BYTES = 200_000;

const BOARD_HARDWARE = [
  '/sys/class/leds',
  'pca953x',
  '/dev/i2c-',
  'I2C_SLAVE',
  'can0',
  'PF_CAN',
  '/dev/watchdog',
  '/sys/class/remoteproc',
  '/dev/spidev',
  '/dev/gpiochip',
  'libgpiod',
];
const SERVICE = [
  'ListenAndServe',
  '"net/http"',
  'gin-gonic/gin',
  'gofiber/fiber',
  'labstack/echo',
  'go-chi/chi',
  'google.golang.org/grpc',
  'axum::',
  'actix_web',
  'TcpListener::bind',
];
const GUI = ['slint::', 'eframe::', 'egui::', 'SDL_Init', 'QApplication', 'BrowserWindow', 'react-dom'];

/**
 * `while (1)` and `while(true)` match, `for (;;)` does not. Without the `g` flag, `test` keeps no
 * position between files.
 */
const ENDLESS_LOOP = /while\s*\(\s*(1|true)\s*\)/;

export async function readSourceSignals(files: readonly string[]): Promise<SourceSignals> {
  const signals = { boardHardware: false, service: false, gui: false, cgo: false };
  // An empty list leaves all flags false.
  for (const file of files.slice(0, MAX_FILES)) {
    const text = await auditedText(file, MAX_BYTES);
    if (text === undefined) continue;
    const names = (words: string[]) => words.some((word) => text.includes(word));
    // With `||=` the search is skipped once the flag is set.
    signals.boardHardware ||= names(BOARD_HARDWARE);
    signals.service ||= names(SERVICE) || ENDLESS_LOOP.test(text);
    signals.gui ||= names(GUI);
    signals.cgo ||= importsC(file, text);
  }
  return signals;
}
