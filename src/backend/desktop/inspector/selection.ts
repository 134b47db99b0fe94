import { isAbsolute, relative } from 'node:path';
import { DOM_SNIPPET_MAX_CHARS } from '../../../shared/inspectorMessages';
import { isJsonObject, trimmed } from '../../../shared/jsonValues';
import type { JsonObject, JsonValue } from '../../../shared/settings/records';
import { isInside } from '../../paths/containment';
import { isFile } from '../../paths/fileTests';
import { resolveRealPath } from '../../paths/realPath';
import { textIfReadable } from '../../projectModel/buildFiles/readText';

const TEXT_CAPS = {
  component_id: 200,
  selector: 600,
  label: 200,
  framework_component: 120,
  dom_snippet: DOM_SNIPPET_MAX_CHARS,
};

/** A picked element as the page has told it, bounded, and with its source as a place in the project. */
export function normalize_selection(
  { source_anchors, ...selection }: JsonObject,
  folder: string,
): JsonObject {
  for (const [name, cap] of Object.entries(TEXT_CAPS)) {
    const text = selection[name];
    if (typeof text === 'string') selection[name] = text.slice(0, cap);
  }
  const chain = Array.isArray(selection.component_chain) ? selection.component_chain : [];
  return {
    ...selection,
    ...sourceOf(selection, source_anchors, folder),
    component_chain: chain.slice(0, 6).map((name) => String(name).slice(0, 80)),
    capture_mode: 'live_desktop_window',
  };
}

function sourceOf(
  { source_file, source_line }: JsonObject,
  anchors: JsonValue | undefined,
  folder: string,
): JsonObject {
  const path = trimmed(source_file)
    .replace(/\?.*/s, '')
    .replace(/^file:\/\//, '');
  if (!isAbsolute(path)) return { source_file: path };
  const file = resolveRealPath(path);
  if (!isInside(folder, file, false)) return { source_file: '', source_line: null };
  const line = Array.isArray(anchors) ? verify_source_line(file, source_line, anchors) : source_line;
  return { source_file: relative(folder, file).replaceAll('\\', '/'), source_line: line ?? null };
}

/** Development servers put lines of their own in front of a file. The shift is the one at which most tags are found. */
function verify_source_line(file: string, line: JsonValue | undefined, anchors: JsonValue[]): number | null {
  if (typeof line !== 'number' || !Number.isInteger(line) || !isFile(file)) return null;
  const lines = textIfReadable(file).split(/\r?\n/);
  const usable = anchors
    .filter(isJsonObject)
    .filter((anchor) => Number.isInteger(anchor.line) && anchor.name);
  const scores = Array.from({ length: Math.min(200, line) }, (_, shift) => {
    const found = usable.map(({ line: at, column, name }) => {
      const text = lines[Number(at) - shift - 1] ?? '';
      return Number(column) >= 1
        ? text.startsWith(`<${name}`, Number(column) - 1)
        : text.includes(`<${name}`);
    });
    return found[0] ? found.filter(Boolean).length : 0;
  });
  const best = Math.max(0, ...scores);
  return best > 0 && scores.indexOf(best) === scores.lastIndexOf(best) ? line - scores.indexOf(best) : null;
}
