// Fails when a file imports from where it must not, or is not named like the others.
import { readdirSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';

const sources = new URL('../../src/', import.meta.url);

/** What each folder of src/ may know beside itself and `shared`. "node:" is Node's own library. */
const KNOWS = {
  shared: [],
  node: ['node:'],
  ui: ['react'],
  bridge: [],
  window: ['ui', 'bridge', 'react'],
  hub: ['ui', 'react'],
  core: ['node', 'node:'],
  backend: ['node', 'node:'],
  kestcli: ['node', 'node:'],
};

/** The floors of a room from the bottom up: each folder or file knows only those before it. */
const FLOORS = {
  backend: [
    ...['context', 'localTime', 'refusal', 'rawTexts', 'paths', 'process'],
    ...['catalog', 'projectModel'],
    'debug',
    ...['board', 'host', 'desktop'],
    'projects',
    ...['server', 'commandLine', 'services', 'runSetupCli', 'facade', 'cli'],
  ],
  core: [
    ...['files', 'settings', 'models', 'desktop', 'git', 'gates', 'features', 'app', 'guide'],
    ...['terminals', 'planner', 'autopilot'],
    ...['requests', 'handOver', 'start', 'main', 'entry'],
  ],
  'core/terminals': [
    ...['modelGateway', 'companion', 'monitor', 'process', 'hooks', 'input', 'savedWorkbench', 'replies'],
    ...['session', 'launch', 'foreground', 'results', 'humanInput', 'autopilot', 'dashboard', 'status'],
    ...['sessionStarter', 'ptyManager'],
  ],
  'core/autopilot': [
    ...['machine', 'screen', 'state', 'report', 'context', 'prompts', 'runs', 'changes', 'typing'],
    ...['asking', 'operating', 'userAnswers', 'chat', 'advanced', 'steering', 'reviews'],
    ...['effects', 'controller'],
  ],
};

/** Tests may put together what the program keeps apart, but only inside their own process. */
const isForTests = (file) => /\.(test|fixture)\.tsx?$|\/testing\//.test(file);

const files = readdirSync(sources, { recursive: true })
  .map((name) => name.replaceAll('\\', '/'))
  .filter((name) => /\.tsx?$/.test(name));
// One import can close many circles.
const [circle] = circles();
const problems = files.flatMap((file) => [...wrongName(file), ...wrongImports(file)]);
if (circle) problems.push(circle);
for (const problem of problems) console.error(`src/${problem}`);
if (problems.length > 0) process.exit(1);

function* wrongName(file) {
  if (/(^|\/)[A-Z][^/]*\.ts$/.test(file)) yield `${file}: only the file of a component begins with a capital`;
}

function* wrongImports(file) {
  for (const { name, target } of importsOf(file)) {
    const reason = refusal(file, target);
    if (reason) yield `${file} imports ${name}: ${reason}`;
  }
}

/** Files that know each other in a circle, be it only by their types: whoever changes one needs them all. */
function* circles() {
  const known = new Set(files);
  const done = new Set();
  for (const file of files) yield* follow(file, []);

  function* follow(file, path) {
    if (path.includes(file)) yield `${[...path.slice(path.indexOf(file)), file].join(' imports ')}: a circle`;
    if (done.has(file)) return;
    done.add(file);
    for (const { target } of importsOf(file)) {
      const next = [target, `${target}.ts`, `${target}.tsx`, `${target}/index.ts`].find((one) =>
        known.has(one),
      );
      if (next) yield* follow(next, [...path, file]);
    }
  }
}

function importsOf(file) {
  const code = readFileSync(new URL(file, sources), 'utf8');
  return [...code.matchAll(/(?:^import |\bfrom |\bimport\()'([^']+)'/gm)].flatMap(([, name]) => {
    const target = name.startsWith('.') ? posix.join(posix.dirname(file), name) : libraryOf(name);
    return target ? [{ name, target }] : [];
  });
}

/** The libraries that only some folders may use. */
function libraryOf(name) {
  return /^(node:|react(?=$|\/|-dom))/.exec(name)?.[0];
}

function refusal(file, target) {
  const [from, to] = [file, target].map((path) => path.split('/')[0]);
  if (to === '..') return isForTests(file) || target.startsWith('../resources/') ? '' : 'it lies outside src';
  if (to !== from) {
    return ['shared', ...KNOWS[from]].includes(to) ? '' : `${from} does not know ${to}`;
  }
  return isForTests(file) ? '' : climbs(file, target);
}

/** Why the file may not know the target in one of the rooms that hold both. */
function climbs(file, target) {
  for (const [room, floors] of Object.entries(FLOORS)) {
    if (![file, target].every((path) => path.startsWith(`${room}/`))) continue;
    const [own, other] = [file, target].map((path) => path.slice(room.length + 1).split(/[/.]/)[0]);
    const unknown = [own, other].find((floor) => !floors.includes(floor));
    if (unknown) return `${room}/${unknown} has no floor in scripts/checks/layers.mjs`;
    if (floors.indexOf(other) > floors.indexOf(own)) return `${own} lies below ${other}`;
  }
  return '';
}
