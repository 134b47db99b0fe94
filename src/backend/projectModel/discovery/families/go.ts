/*
 * Proposes a target for each Go program of a folder with a `go.mod`. Service or not, and host or
 * board, are settled once for the folder; suffix, environment and linker flags follow and are
 * shared by the programs that `programsOf` lists.
 */
import { join } from 'node:path';
import { isDir } from '../../../paths/fileTests';
import { goCommandFolders, goModuleName } from '../../buildFiles/go';
import { textIfReadable } from '../../buildFiles/readText';
import { targetSlug } from '../../manifest/targetIds';
import { GO_ON_BOARD } from '../../rules/crossTargets';
import { type Finds, type FolderFacts, ON_HOST, onBoard } from '../folderFacts';

/**
 * The spread comes first so that `CGO_ENABLED` is overridden; C code then needs compilers that
 * build for the board.
 */
const CGO_ON_BOARD = {
  ...GO_ON_BOARD,
  CGO_ENABLED: '1',
  CC: 'zig cc -target aarch64-linux-musl',
  CXX: 'zig c++ -target aarch64-linux-musl',
};

export function findGoTargets(facts: FolderFacts): Finds {
  const { folder, has, signals, system } = facts;
  if (!has('go.mod')) return { targets: [] };
  const isService = signals.service || facts.isHostService;
  // A service stays on the host whatever profile was asked for, unless its sources touch board
  // hardware.
  const onHost = !signals.boardHardware && (isService || facts.desktop);
  const mode = isService ? 'service' : 'oneshot';
  const suffix = onHost ? system.programSuffix : '';

  const environment = signals.cgo ? CGO_ON_BOARD : GO_ON_BOARD;
  // Static linking has to be requested only where cgo brings in C code for the board.
  const linkerFlags = signals.cgo && !onHost ? '-s -w -extldflags=-static' : '-s -w';
  const build = `${onHost ? '' : system.environment(environment)}go build -ldflags="${linkerFlags}"`;

  return {
    targets: programsOf(facts).map(({ id, source }) => ({
      ...(onHost ? ON_HOST : onBoard(facts, id, mode)),
      id,
      name: id + suffix,
      project_type: isService ? 'backend-service' : onHost ? 'desktop-app' : 'arm-embedded-app',
      lang: isService ? 'go-api' : 'go',
      mode,
      build_cmd: `${build} -o target/${id}${suffix} ${system.word(source)}`,
      host_artifact: `target/${id}${suffix}`,
    })),
    claimed: isDir(join(folder, 'cmd')) ? ['cmd'] : [],
  };
}

function programsOf({ folder, slug }: FolderFacts): { id: string; source: string }[] {
  const commands = goCommandFolders(folder);
  if (commands.length > 0) {
    // The id is a slug, but the source keeps the folder's spelling: `cmd/Foo` gives `foo` and
    // `./cmd/Foo`.
    return commands.map((name) => ({ id: targetSlug(name), source: `./cmd/${name}` }));
  }
  const name = goModuleName(textIfReadable(join(folder, 'go.mod')));
  return [{ id: name ? targetSlug(name) : slug, source: '.' }];
}
