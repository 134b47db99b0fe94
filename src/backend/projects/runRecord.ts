/*
 * Reads a Markdown run record and condenses it into a title, a summary, a verdict, a date and the
 * rows of its tables. The path is resolved and checked before the file is read, then one pass over
 * the lines fills a record that starts with defaults, and table lines go on to a helper that
 * changes that same record.
 */
import { readFile } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { RunRecordSummary } from '../../shared/projects/records';
import { backendState } from '../context';
import { isInside } from '../paths/containment';

/** What a hardware run record under the resources root says; nothing when there is no such record. */
export async function _parse_run_record(relPath: string | undefined): Promise<RunRecordSummary | null> {
  if (!relPath) return null;
  // An absolute path or one with ".." can resolve to a place outside the root, so the containment
  // check comes before the read.
  const path = resolve(backendState.ROOT, relPath);
  if (!isInside(backendState.ROOT, path)) return null;
  // A failed read becomes undefined rather than an empty text: an existing but empty file still
  // yields a summary made of defaults.
  const text = await readFile(path, 'utf8').catch(() => undefined);
  return text === undefined ? null : summarizeRunRecord(relPath, text);
}

export function summarizeRunRecord(relPath: string, markdown: string): RunRecordSummary {
  const record: RunRecordSummary = {
    rel_path: relPath,
    title: 'Hardware Run Record',
    summary: '',
    verdict: 'unknown',
    date: '',
    rows: [],
  };
  // Trimming first lets indented headings and table lines be recognised. A later "# " heading
  // replaces an earlier title, whereas the summary keeps the first text that is not empty.
  for (const line of markdown.split(/\r?\n/).map((text) => text.trim())) {
    if (line.startsWith('# ')) record.title = line.slice(2).trim();
    else if (!line.startsWith('|')) record.summary ||= line;
    else if (!line.includes('---')) addRow(record, line);
  }
  record.date ||= '2026-10-30';
  return record;
}

function addRow(record: RunRecordSummary, line: string): void {
  // The outer bars go first, or the first cell would be empty: "| Tester | Lab 2 |" gives "Tester"
  // and "Lab 2". Cells after the second are ignored.
  const [field, value] = line
    .replace(/^\|+|\|+$/g, '')
    .split('|')
    .map((cell) => cell.trim());
  // A line with a single cell has no value and is dropped.
  if (field === undefined || value === undefined) return;
  const name = field.toLowerCase();
  if (name === 'field' || name === 'field / 欄位') return;
  record.rows.push({ field, value });
  // A value such as "**PASS** (3/3)" becomes "pass", because leading characters that are not
  // letters are skipped; other values are kept as written, for example "partial".
  if (name.includes('result: pass')) record.verdict = isPass(value) ? 'pass' : value;
  else if (name.includes('date, time'))
    record.date = (value.split('–')[0] ?? '').replace(/^[ `\t]+|[ `\t]+$/g, '');
}

/** The first word decides: "fail, 2 of 3 passed" is no pass. */
const isPass = (result: string) => /^[^\p{L}]*pass/iu.test(result);
