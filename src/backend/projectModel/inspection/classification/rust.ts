/*
 * Describes Rust projects: Tauri apps, libraries and ordinary programs. Tauri has its own entry
 * point, while the other two share one that reads the Cargo project, looks for a library first and
 * only then gathers programs. A library gets a single check target, and programs get one target
 * each. The build functions receive the side together with the system, so the commands follow the
 * chosen ABI.
 */
import { uiText } from '../../../../shared/language/authoredText';
import { type CargoProject, cargoLibrary, cargoPrograms, readCargoProject } from '../../buildFiles/cargo';
import { cargoLibraryBuild, cargoProgramBuild, tauriBuild } from '../../buildFiles/cargoBuild';
import { LOCAL_DESKTOP } from '../../manifest/installPaths';
import { type Classification, type Findings, placed, placedPlainly } from './classification';

export function classifyTauri({ folder, slug, side, system }: Findings): Classification {
  // What remains in `build` is spread into the target. The install path is set after it and after
  // `placed`, so it stays the local desktop even if the side is a board.
  const { packageName, program, ...build } = tauriBuild(folder, slug, { ...side, system });
  return {
    branch: '2A_RUST_TAURI',
    lang: 'rust-tauri',
    build_system: 'tauri-cargo',
    project_kind: 'executable',
    name: packageName,
    peripherals: ['display', 'network', 'filesystem'],
    targets: [
      {
        ...placed(side, program),
        id: program,
        name: program + side.suffix,
        lang: 'rust-tauri',
        ...build,
        target_bin_path: LOCAL_DESKTOP,
      },
    ],
  };
}

export function classifyRust(findings: Findings): Classification {
  const { folder, slug, side, system } = findings;
  const project = readCargoProject(folder);
  const lang = stackOf(project, findings);
  // The slug stands in for a missing package name when programs are named, but `name` in the
  // result stays undefined then.
  const packageName = project.packageName ?? slug;
  // A workspace counts as such only if its own manifest has no binaries; with one, it is treated
  // like a plain package.
  const common = {
    lang,
    name: project.packageName,
    build_system: project.isWorkspace && project.binaries.length === 0 ? 'cargo-workspace' : 'cargo',
  };

  const library = cargoLibrary(folder, project);
  if (library) {
    // A check runs once, so the mode replaces even one that the user wished for.
    const settings = { ...placedPlainly(side, library), mode: 'oneshot', lang };
    const build = cargoLibraryBuild(library, project, { ...side, system });
    return {
      ...common,
      branch: '2A_RUST_LIBRARY',
      project_kind: 'library',
      warnings: [
        uiText(
          'Rust library crate detected (src/lib.rs without main.rs or a binary target). Build checks are available; add a binary target to run.',
        ),
      ],
      targets: [{ ...settings, id: library, name: `${library} (lib check)`, ...build }],
    };
  }

  const found = cargoPrograms(folder, project);
  // If no program is found, one named after the package is assumed, so there is always a target.
  const names = found.length > 0 ? found : [packageName];
  // The count also decides `isOnlyProgram` below, which needs a matching name too: a package
  // `blink` with the single binary `blinkd` does not qualify.
  const isMulti = names.length > 1;
  return {
    ...common,
    branch:
      lang === 'rust-egui' ? '2A_RUST_GUI_DESKTOP' : isMulti ? '2A_RUST_MULTI_BIN' : '2A_RUST_SINGLE_BIN',
    project_kind: isMulti ? 'multi-binary' : 'executable',
    targets: names.map((name) => ({
      ...placed(side, name),
      id: name,
      name: name + side.suffix,
      lang,
      ...cargoProgramBuild(name, { isOnlyProgram: !isMulti && name === packageName }, { ...side, system }),
    })),
  };
}

/**
 * A GUI library matters only on the desktop, where it goes before the wish for a service. On a
 * board the same project is `rust-api` or `rust`, depending on that wish.
 */
function stackOf({ usesGui }: CargoProject, { side, wishes }: Findings): string {
  if (side.desktop && usesGui) return 'rust-egui';
  return wishes.project_type === 'backend-service' ? 'rust-api' : 'rust';
}
