/** A heading with all that stands under it, its lower headings included. */
export interface Section {
  section_id: string;
  title: string;
  level: number;
  /** False for the text before the first heading. */
  isHeaded: boolean;
  start: number;
  end: number;
}

type Heading = Pick<Section, 'title' | 'level' | 'start'>;

/** The sections of a Markdown text with plain line ends, in their order. */
export function sectionsOf(body: string): Section[] {
  const idFor = uniqueIds();
  const headings = [...headingsOf(body)];
  const sections: Section[] = [];
  const open: Section[] = [];
  for (const heading of headings) {
    for (let last = open.at(-1); last && last.level >= heading.level; last = open.at(-1)) {
      last.end = heading.start;
      open.pop();
    }
    const section = { section_id: idFor(heading.title), ...heading, isHeaded: true, end: body.length };
    sections.push(section);
    open.push(section);
  }
  const end = headings[0]?.start ?? body.length;
  if (body.slice(0, end).trim() === '') return sections;
  const title = 'Introduction';
  return [{ section_id: idFor(title), title, level: 1, isHeaded: false, start: 0, end }, ...sections];
}

export const estimateTokens = (bytes: number): number => Math.ceil(bytes / 4);

/** The letters and digits of any script, joined by hyphens. */
export function slugOf(title: string): string {
  const words = title.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];
  return [...words.join('-')].slice(0, 64).join('').replace(/-$/, '');
}

function* headingsOf(body: string): Generator<Heading> {
  let fence = '';
  let start = 0;
  /** The line before, when it is a paragraph of its own: a rule under it makes it a heading. */
  let lone: string | undefined;
  let isAfterBreak = true;
  for (const line of body.split('\n')) {
    const [, mark = '', rest = ''] = /^\s*(`{3,}|~{3,})(.*)$/.exec(line) ?? [];
    const hashes = fence ? undefined : /^ {0,3}(#{1,6})[ \t]+(\S.{0,300})/.exec(line);
    const rule = lone === undefined ? undefined : /^ {0,3}(?:(=)=+|--+)\s*$/.exec(line);
    if (fence) fence = mark.startsWith(fence) && rest.trim() === '' ? '' : fence;
    else if (mark) fence = mark.startsWith('`') && rest.includes('`') ? '' : mark;
    else if (hashes) yield { title: plainTitle(hashes[2] ?? ''), level: hashes[1]?.length ?? 1, start };
    else if (rule && lone)
      yield { title: plainTitle(lone), level: rule[1] ? 1 : 2, start: start - lone.length - 1 };
    lone =
      isAfterBreak && !fence && line.length <= 300 && /^[\p{L}\p{N}`]/u.test(line) && !mark
        ? line
        : undefined;
    isAfterBreak = line.trim() === '' || Boolean(hashes || rule);
    start += line.length + 1;
  }
}

/** Without closing hashes, the targets of links, and marks of emphasis. */
function plainTitle(text: string): string {
  return text
    .replace(/\s#+\s*$/, '')
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/`|\*\*/g, '')
    .trim();
}

/** A title that comes again gets a number. */
function uniqueIds(): (title: string) => string {
  const taken = new Set<string>();
  const counts = new Map<string, number>();
  return (title) => {
    const slug = slugOf(title) || 'section';
    let count = counts.get(slug) ?? 1;
    let id = slug;
    while (taken.has(id)) {
      count += 1;
      id = `${slug}-${count}`;
    }
    counts.set(slug, count);
    taken.add(id);
    return id;
  };
}
