/*
 * Finds the crash report that macOS wrote about a program and turns it into a summary with a
 * reason and readable frames. The reader picks the newest fitting file and passes its text to the
 * parser, which can also be called with a text alone. The parser describes the frames one by one
 * and asks `atos` where the report gives no source line. Missing or oddly typed members become
 * empty records or undefined, so a damaged report yields less instead of throwing.
 */
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { isFile, statOf } from '../../paths/fileTests';
import { listFolder } from '../../paths/listFolder';
import { type CrashReportSummary, lookUpSymbol } from './crashSummary';

/**
 * Used twice: below the home folder, and with a slash in front for the whole system.
 */
const REPORTS = 'Library/Logs/DiagnosticReports';
/**
 * Applied before symbols are looked up, so it also limits how many times `atos` is started.
 */
const MOST_FRAMES = 16;
const SLACK_MS = 3000;

/** The newest report that macOS has written about this program since that time, in seconds or milliseconds. */
export async function _read_recent_macos_ips_crash_report(
  bin_path: string,
  min_mtime = 0,
  reports_dirs: readonly string[] = [join(homedir(), REPORTS), `/${REPORTS}`],
): Promise<CrashReportSummary> {
  const program = resolve(bin_path);
  // Above 1e11 the number is taken as milliseconds: 1,800,000,000 is multiplied by 1000,
  // 1,800,000,000,000 is left alone. The default 0 lets every report pass.
  const earliestMs = (min_mtime > 1e11 ? min_mtime : min_mtime * 1000) - SLACK_MS;
  const [newest] = reports_dirs
    .flatMap((folder) => reportsAbout(basename(program), resolve(folder)))
    .filter(({ time }) => time >= earliestMs)
    .sort((one, other) => other.time - one.time);
  // A report may vanish between listing and reading. The empty text then gives an empty summary.
  const text = newest ? await readFile(newest.path, 'utf8').catch(() => '') : '';
  return _parse_macos_ips_json_text(text, program);
}

/**
 * The hyphen or the ending must follow the name directly, so `demo2-1.ips` is not taken for
 * `demo`. A file whose time is unknown counts as dated 0 and loses to the dated ones.
 */
function reportsAbout(program: string, folder: string): { path: string; time: number }[] {
  return listFolder(folder)
    .filter((entry) => entry.isFile() && entry.name.endsWith('.ips'))
    .filter(({ name }) => name.startsWith(`${program}-`) || name === `${program}.ips`)
    .map(({ name }) => join(folder, name))
    .map((path) => ({ path, time: statOf(path)?.mtimeMs ?? 0 }));
}

/** Reads a report: a line of JSON as its head, then one record. `bin_name` is the program's path. */
export async function _parse_macos_ips_json_text(
  raw_text: string,
  bin_name = '',
): Promise<CrashReportSummary> {
  const report = bodyOf(raw_text);
  if (!report) return {};
  const exception = recordOf(report.exception);
  const signal = trimmed(exception.signal);
  // Absent parts leave no gap: the type EXC_BAD_ACCESS and the signal SIGSEGV without a subtype
  // give "EXC_BAD_ACCESS (SIGSEGV)".
  const reason = [trimmed(exception.type), signal && `(${signal})`, trimmed(exception.subtype)]
    .filter(Boolean)
    .join(' ');
  // An index that is missing or out of range falls back to the first thread.
  const thread = recordOf(itemAt(report.threads, report.faultingThread) ?? itemAt(report.threads, 0));
  const stack = Array.isArray(thread.frames) ? thread.frames.slice(0, MOST_FRAMES).map(recordOf) : [];
  const frames: string[] = [];
  // One after another, because the number of a frame is the count of those before it.
  for (const frame of stack) {
    const image = recordOf(itemAt(report.usedImages, frame.imageIndex));
    frames.push(`#${frames.length} ${await describeFrame(frame, image, bin_name)}`);
  }
  return {
    signal: signal || null,
    signal_reason: reason || null,
    frames,
    raw_output: `[macOS DiagnosticReports .ips] ${reason || 'Crash'}\n${frames.join('\n')}`,
  };
}

/**
 * The first line that is not blank is the head and is dropped. With nothing after it the parser
 * gets an empty text and throws, which counts as no record.
 */
function bodyOf(text: string): JsonObject | undefined {
  const [, ...lines] = text.split(/\r?\n/).filter((line) => line.trim() !== '');
  try {
    const body: JsonValue = JSON.parse(lines.join('\n'));
    return isJsonObject(body) ? body : undefined;
  } catch {
    return undefined;
  }
}

async function describeFrame(frame: JsonObject, image: JsonObject, program: string): Promise<string> {
  const name = trimmed(image.name) || basename(trimmed(image.path)) || 'unknown';
  // An image that has only a name is still found on disk when that name is the program's own.
  const path = trimmed(image.path) || (name === basename(program) ? program : '');
  const offset = typeof frame.imageOffset === 'number' ? Math.trunc(frame.imageOffset) : 0;
  const location = frame.sourceFile && frame.sourceLine ? ` (${frame.sourceFile}:${frame.sourceLine})` : '';
  // `atos` is asked only when the report has no file and line. Its answer goes before the report's
  // symbol, which remains the fallback when the lookup is empty.
  const symbol = (!location && (await symbolAt(path, image.base, offset))) || trimmed(frame.symbol);
  // Without a symbol the offset stands in: 4096 is shown as "+0x1000".
  return `${symbol ? symbol + location : `+${hex(offset)}`} [${name}]`;
}

/**
 * `atos` wants the load address and the address in memory: base 0x100000000 with offset 0x1000
 * asks for 0x100001000.
 */
async function symbolAt(image: string, base: JsonValue | undefined, offset: number): Promise<string> {
  if (process.platform !== 'darwin' || typeof base !== 'number' || !isFile(image)) return '';
  return lookUpSymbol(['atos', '-o', image, '-l', hex(base), hex(base + offset)]);
}

const hex = (number: number) => `0x${number.toString(16)}`;
const recordOf = (value: JsonValue | undefined) => (isJsonObject(value) ? value : {});
const itemAt = (list: JsonValue | undefined, index: JsonValue | undefined) =>
  Array.isArray(list) && typeof index === 'number' ? list[index] : undefined;
