/*
 * Builds one target for each command folder of a Go project, or a single target from the main
 * folder when there are none. All targets share one build prefix, made of environment settings and
 * linker flags, and differ only in output and source. C code in the project changes that prefix on
 * a board, where zig serves as the cross compiler; on the desktop it is ignored here.
 */
import { readFileSync } from 'node:fs';
import { join, posix } from 'node:path';
import { uiText } from '../../../../shared/language/authoredText';
import type { InspectionBranch } from '../../../../shared/projects/inspection';
import { goCommandFolders, goModuleName } from '../../buildFiles/go';
import { targetSlug } from '../../manifest/targetIds';
import { type Classification, type Findings, placed } from './classification';

export function classifyGo(findings: Findings): Classification {
  const { folder, side, system, wishes, audit } = findings;
  const isModule = findings.has('go.mod');
  // The module name may be missing even when go.mod exists; the slug of the findings then stands
  // in.
  const name = isModule ? goModuleName(readFileSync(join(folder, 'go.mod'), 'utf8')) : undefined;
  const slug = name ? targetSlug(name) : findings.slug;
  // A command `probe` gets the source `./cmd/probe`. The folder name also becomes the id and the
  // program name, so the module name matters only for a project without command folders.
  const commands = goCommandFolders(folder).map((command) => ({ name: command, source: `./cmd/${command}` }));
  const programs = commands.length > 0 ? commands : [{ name: slug, source: mainFolder(findings) }];
  const usesCgo = !side.desktop && audit.usesCgo;

  const environment = system.environment(environmentFor(findings, usesCgo));
  // Only cgo brings in an external C linker that has to be told to link statically. For the ABI
  // `musl` the flags become `-s -w -extldflags=-static`; for `gnu.2.30` they stay `-s -w`.
  const isStaticCgo = usesCgo && side.abi === 'musl';
  const build = `${environment}go build -ldflags="-s -w${isStaticCgo ? ' -extldflags=-static' : ''}"`;
  const lang = wishes.project_type === 'backend-service' ? 'go-api' : 'go';
  return {
    branch: branchOf(side.desktop, usesCgo, commands.length > 0),
    lang,
    build_system: isModule ? 'go-mod' : 'go-raw',
    project_kind: programs.length > 1 ? 'multi-binary' : 'executable',
    looseSources: isModule ? [] : findings.go.slice(0, 1),
    name,
    warnings: usesCgo
      ? [
          uiText('Go project uses CGO (import "C"). Configured Zig ({p0}) as the C cross-compiler.', {
            p0: side.zigTarget,
          }),
        ]
      : [],
    targets: programs.map((program) => {
      // The suffix is joined before quoting so that the shell sees one word. `host_artifact` holds
      // the same path unquoted, since it is a path and not part of a command.
      const output = `target/${system.word(program.name + side.suffix)}`;
      return {
        ...placed(side, program.name),
        id: program.name,
        name: program.name + side.suffix,
        lang,
        build_cmd: `${build} -o ${output} ${system.word(program.source)}`,
        host_artifact: `target/${program.name}${side.suffix}`,
      };
    }),
  };
}

/** Without a module the sources may lie in a folder of their own. */
function mainFolder({ has, go: [source = ''] }: Findings): string {
  // `tool/main.go` gives `./tool`, while `main.go` or no source gives `.`. The leading `./`
  // matters because go would read a bare `tool` as an import path.
  const folder = posix.dirname(source);
  return has('go.mod') || folder === '.' ? '.' : `./${folder}`;
}

/**
 * The desktop is tested first, so neither cgo nor command folders show in its branch. On a board,
 * cgo likewise hides whether there are command folders.
 */
function branchOf(desktop: boolean, usesCgo: boolean, hasCommands: boolean): InspectionBranch {
  if (desktop) return '2B_GO_DESKTOP';
  if (usesCgo) return '2B_GO_CGO';
  return hasCommands ? '2B_GO_CMD' : '2B_GO_ROOT';
}

/**
 * Later entries replace earlier ones with the same key. The cgo settings must therefore stay
 * behind those of the side, or a different CGO_ENABLED from there would win.
 */
function environmentFor({ side, has }: Findings, usesCgo: boolean): Record<string, string> {
  return {
    // Go builds a folder that is no module only when it is told not to look for one.
    ...(!has('go.mod') && { GO111MODULE: 'off' }),
    ...side.goEnvironment,
    ...(usesCgo && {
      CGO_ENABLED: '1',
      CC: `zig cc -target ${side.zigTarget}`,
      CXX: `zig c++ -target ${side.zigTarget}`,
    }),
  };
}
