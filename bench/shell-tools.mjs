// Which programs a terminal of the workbench finds, and which the plain terminal that it was started from.
//   node bench/shell-tools.mjs
// With bash, zsh and fish, also where that terminal has a Python environment active. Start-up files get the kinds of
// lines that installers write. On Linux /etc/profile is that of one distribution after the other, in a mount namespace
// of this script's own; on macOS it is the system's.
import { execFileSync, spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

/**
 * The order counts: the look script writes one line for each tool in this order, and compare
 * matches the two lists by position.
 */
const TOOLS = ['node', 'npm', 'cargo', 'rustc', 'python3', 'pip3', 'java', 'pnpm', 'uv', 'claude'];
/** Where installers put them. The same tool lies in several folders, and in /usr/local/bin. */
const FOLDERS = {
  '.cargo/bin': ['cargo', 'rustc'],
  '.pnpm': ['pnpm', 'node'],
  'conda/bin': ['python3', 'pip3'],
  '.nvm/v20/bin': ['node', 'npm'],
  '.sdkman/java/bin': ['java'],
  '.local/bin': ['uv', 'pip3', 'claude', 'cargo'],
  bin: ['rustc'],
  '.venv/bin': ['python3', 'pip3'],
};
/**
 * The one does nothing and leaves the PATH that the login began with; the other sets a fixed PATH
 * and drops whatever was inherited.
 */
const KEEPS_PATH = ':\n';
const FORGETS_PATH = 'PATH=/usr/local/bin:/usr/bin:/bin\nexport PATH\n';

/**
 * Puts the folder in front each time it runs, so a second run moves it ahead of what came in
 * between.
 */
const always = (folder) => `export PATH="$HOME/${folder}:$PATH"\n`;
/**
 * The colons on both sides make it match whole entries only. A folder that is there already keeps
 * its place, even behind others.
 */
const whereMissing = (folder) =>
  `case ":$PATH:" in *":$HOME/${folder}:"*) ;; *) export PATH="$HOME/${folder}:$PATH" ;; esac\n`;
/** An environment that is active already keeps its place. */
const inPlace = (folder) =>
  `case "$PATH" in *"/${folder}"*) ;; *) export PATH="$HOME/${folder}:$PATH" ;; esac\n`;
const inFish = (folder) => `contains ~/${folder} $PATH; or set -gx PATH ~/${folder} $PATH\n`;

const rustup = whereMissing('.cargo/bin');
const uv = whereMissing('.local/bin');
const pnpm = whereMissing('.pnpm');
const [nvm, conda, sdkman] = [
  inPlace('.nvm/v20/bin'),
  inPlace('conda/bin'),
  whereMissing('.sdkman/java/bin'),
];
/**
 * Lets a shell that is not interactive leave the file here, so the lines behind it count in
 * interactive shells only.
 */
const interactive = 'case $- in *i*) ;; *) return ;; esac\n';
/**
 * A login bash reads .bashrc first, and the two folders then go in front of whatever that added,
 * with .local/bin foremost.
 */
const profile = `[ "$BASH_VERSION" ] && . ~/.bashrc\n${always('bin')}${always('.local/bin')}`;
/**
 * Each entry is one home folder with its start-up files. The same tools lie in several folders, so
 * the order in which the files run decides which one is found. Where bash has a .bash_profile it
 * does not read .profile, and an empty entry tries a shell without lines of its own.
 */
const START_UP = {
  bash: [
    { '.profile': profile + rustup, '.bashrc': interactive + rustup },
    { '.profile': profile + uv, '.bashrc': interactive + uv + pnpm },
    { '.profile': profile, '.bashrc': interactive + conda },
    { '.profile': profile + rustup, '.bashrc': interactive + rustup + nvm + pnpm + conda + sdkman },
    { '.bash_profile': '. ~/.bashrc\n', '.bashrc': uv + conda + nvm },
    { '.bash_profile': always('.cargo/bin'), '.bashrc': interactive + pnpm + nvm },
    { '.profile': profile, '.bashrc': interactive + always('.cargo/bin') + always('conda/bin') },
    {},
  ],
  zsh: [
    { '.zshenv': rustup, '.zshrc': pnpm },
    { '.zshenv': rustup + uv, '.zprofile': sdkman, '.zshrc': always('bin') + nvm + pnpm + conda },
    { '.zprofile': always('.local/bin'), '.zshrc': conda + nvm },
    { '.zshrc': '' },
  ],
  fish: [
    { '.config/fish/conf.d/rustup.fish': inFish('.cargo/bin') },
    { '.config/fish/config.fish': inFish('.local/bin') + inFish('.pnpm') + inFish('conda/bin') },
    { '.config/fish/config.fish': 'fish_add_path ~/.local/bin ~/conda/bin\n' },
    { '.config/fish/config.fish': `status is-interactive; or exit\n${inFish('.nvm/v20/bin')}` },
    {},
  ],
};

const root = fileURLToPath(new URL('..', import.meta.url));
/**
 * On Linux the script calls itself again in a namespace. The variable tells that second run apart
 * and carries the scratch folder to it.
 */
const inside = process.env.PELM_SHELL_TRIAL;
if (inside) {
  await compare(inside);
  // Ends the process even if a terminal still keeps it alive; the exit code set by compare stands.
  process.exit();
} else if (process.platform === 'darwin') await compareHere();
else startInNamespaces();

async function compareHere() {
  // The temporary folder of macOS lies behind a link. Its real path is used, because homes are
  // later replaced in the output by comparing text.
  const scratch = realpathSync(mkdtempSync(join(tmpdir(), 'shell-tools-')));
  await compare(scratch);
  rmSync(scratch, { recursive: true });
  process.exit();
}

/**
 * Runs the comparison once for each kind of /etc/profile. The mounts exist in the namespace of the
 * child only, so the machine's own files are not touched.
 */
function startInNamespaces() {
  const scratch = mkdtempSync(join(tmpdir(), 'shell-tools-'));
  // Every tool also gets a copy for /usr/local/bin, so a wrong order in PATH shows as another path
  // and not as a missing tool.
  putTools(join(scratch, 'local'), TOOLS);
  const node = join(scratch, 'node');
  // The mount hides what lies in /usr/local/bin, perhaps Node itself, so the child runs a copy
  // from the scratch folder.
  writeFileSync(node, readFileSync(process.execPath), { mode: 0o755 });
  for (const [name, text] of Object.entries({ KEEPS_PATH, FORGETS_PATH })) {
    writeFileSync(join(scratch, 'profile'), text);
    const mounts = 'mount --bind "$0/local" /usr/local/bin && mount --bind "$0/profile" /etc/profile';
    // Arguments behind sh -c start at $0: that is the scratch folder, and $1 is this script.
    const script = `${mounts} && exec "$0/node" "$1"`;
    // Mapped to root, an ordinary user may mount within the namespace.
    const args = ['--mount', '--map-root-user', 'sh', '-c', script, scratch, fileURLToPath(import.meta.url)];
    console.log(`/etc/profile: ${name}`);
    const { status } = spawnSync('unshare', args, {
      stdio: 'inherit',
      env: { ...process.env, PELM_SHELL_TRIAL: scratch },
    });
    // A child ended by a signal has the status null and counts as failed too.
    if (status !== 0) process.exitCode = 1;
  }
  rmSync(scratch, { recursive: true });
}

async function compare(scratch) {
  // The bundle lies below the project's folder because node-pty stays an import and is looked up
  // from there.
  const outfile = join(root, 'out', `shell-tools-${process.pid}.mjs`);
  const contents = `
    export { WatchedTerminal } from './test/standins/watchedTerminal';
    export { agentStart, IN_MULTIPLEXER, plainStart } from './src/core/terminals/launch/launchText';
    export { terminalPath } from './src/core/models/agentTools/launchPath';`;
  const external = ['@lydell/node-pty'];
  await build({
    stdin: { contents, resolveDir: root },
    outfile,
    external,
    bundle: true,
    platform: 'node',
    format: 'esm',
  });
  // Once loaded, the file is no longer needed; it goes even if the import fails.
  const parts = await import(outfile).finally(() => rmSync(outfile));
  let terminals = 0;
  let different = 0;
  for (const [shell, sets] of Object.entries(START_UP)) {
    // A shell that is in neither folder is skipped, so the number of terminals depends on the
    // machine.
    const program = ['/bin', '/opt/homebrew/bin'].map((folder) => join(folder, shell)).find(existsSync);
    if (!program) continue;
    for (const [index, files] of sets.entries()) {
      const home = join(scratch, `${shell}-${index}`);
      prepareHome(home, files);
      // One after the other, since both write their results to the same files in this home.
      const looks = [
        await lookAround(parts, program, home, false),
        await lookAround(parts, program, home, true),
      ];
      for (const { kind, expected, found } of looks.flat()) {
        terminals += 1;
        // A tool that the plain terminal does not find is left out, whatever the other finds. If
        // that one has ~/.cargo/bin/cargo and the workbench /usr/local/bin/cargo, the line shows
        // both with an arrow.
        const wrong = expected.flatMap((path, at) =>
          ['none', found[at]].includes(path) ? [] : `${path} → ${found[at]}`,
        );
        if (wrong.length > 0) different += 1;
        if (wrong.length > 0) console.log(`  ${shell} ${index + 1}, ${kind}: ${wrong.join(', ')}`);
      }
    }
  }
  console.log(`  ${terminals} terminals, ${different} find other programs`);
  process.exitCode = different > 0 ? 1 : 0;
}

function prepareHome(home, files) {
  for (const [folder, tools] of Object.entries(FOLDERS)) putTools(join(home, folder), tools);
  // Both files exist in every home, empty unless the set brings its own, which replaces them. An
  // interactive zsh without any start-up file would open its questions for new users.
  for (const [file, text] of Object.entries({ '.zshrc': '', '.bashrc': '', ...files })) {
    mkdirSync(dirname(join(home, file)), { recursive: true });
    writeFileSync(join(home, file), text);
  }
  // Results go to files, so prompts and line breaks of the terminal can't mix with them. The word
  // comes last and tells that both files are complete.
  const look = `for tool in ${TOOLS.join(' ')}; do command -v $tool || echo none; done > ~/found\nenv > ~/environment\necho looked\nsleep 1\n`;
  writeFileSync(join(home, 'look'), look);
}

function putTools(folder, tools) {
  mkdirSync(folder, { recursive: true });
  // The tools are only looked up by name; an empty script with the executable bit is enough for
  // that.
  for (const tool of tools) writeFileSync(join(folder, tool), '#!/bin/sh\n', { mode: 0o755 });
}

/** A desktop's session, a plain terminal in it, and the workbench's terminals when started from there. */
async function lookAround(parts, file, home, isActive) {
  const { WatchedTerminal, agentStart, IN_MULTIPLEXER, plainStart, terminalPath } = parts;
  const isFish = file.endsWith('fish');
  // Opens a terminal, types the command to activate an environment if there is one, and then
  // starts the look script by typing unless the start arguments run it themselves. Answers the
  // path of each tool, with the home shortened to ~.
  const look = async (args, env, isTyped, first) => {
    const terminal = new WatchedTerminal({ file, args, env, cwd: home });
    if (first) await terminal.answer(`${first}\r`);
    if (isTyped) await terminal.answer('sh ~/look\r');
    await terminal.until(/looked\r/);
    terminal.close();
    return readFileSync(join(home, 'found'), 'utf8').replaceAll(home, '~').trim().split('\n');
  };
  // Splitting at the first = keeps later ones in the value: A=b=c gives A and b=c. Further lines
  // of a value that has several are dropped.
  const environment = (text) =>
    Object.fromEntries(text.match(/^\w+=.*/gm).map((line) => line.split(/=(.*)/s)));
  const isMac = process.platform === 'darwin';
  // Written out in full and not taken from process.env, so the shell that started the bench does
  // not colour the result.
  const login = {
    HOME: home,
    SHELL: file,
    TERM: 'xterm-256color',
    LANG: 'C.UTF-8',
    PATH: isMac ? '/usr/bin:/bin:/usr/sbin:/sbin' : '/usr/local/bin:/usr/bin:/bin',
  };
  // On macOS it is each terminal that logs in.
  const session = isMac
    ? login
    : environment(execFileSync(file, ['-l', '-c', 'env'], { env: login, encoding: 'utf8' }));
  const activate = isFish ? 'set -gx PATH ~/.venv/bin $PATH' : 'export PATH="$HOME/.venv/bin:$PATH"';
  // This plain terminal sets the standard that both terminals of the workbench are held to.
  const expected = await look(isMac ? ['-l', '-i'] : ['-i'], session, true, isActive && activate);
  // Has to be read now, as each further look overwrites the file. It is what a workbench started
  // from that terminal would inherit.
  const inherited = environment(readFileSync(join(home, 'environment'), 'utf8'));

  // Code in this process that asks for the home folder, as os.homedir does, now gets the one of
  // this trial.
  process.env.HOME = home;
  const folders = { userDataDir: join(home, 'data'), appRoot: join(home, 'application') };
  const path = terminalPath(folders, join(home, 'companion'), inherited.PATH);
  // The workbench's own folders come first and so win over the user's where both hold a tool.
  const env = { ...inherited, PATH: [...path.own, ...path.users].join(':') };
  // Both starts share this one file, which works because the second is written after the first has
  // been looked at.
  const write = (text) => {
    writeFileSync(join(home, 'start.sh'), text);
    return join(home, 'start.sh');
  };
  const own = { path: file, kind: isFish ? 'other' : 'posix' };
  const active = isActive ? ' with an active environment' : '';
  // The shell gets the script typed in, while the agent's start text runs it as its command. In
  // the agent's environment the inherited values win over those of IN_MULTIPLEXER.
  return [
    { kind: `a shell${active}`, expected, found: await look(plainStart(own, path, write), env, true) },
    {
      kind: `an agent${active}`,
      expected,
      found: await look(agentStart(own, path, 'sh ~/look', 'end', write), { ...IN_MULTIPLEXER, ...env }),
    },
  ];
}
