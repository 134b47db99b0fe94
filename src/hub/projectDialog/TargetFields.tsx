/*
 * Edits all settings of a single build target without holding state. Each field reports a complete
 * new target, made from the current one plus its change, and the parent stores it. Type, profile
 * and stack are the exception: they go through withKind, so that settings tied to the kind can
 * follow. Whether the target runs on the desktop or on a board decides the labels, the lists on
 * offer and whether a board path is asked for.
 */
import type { ProfileRow } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import { isHostExecutionTarget } from '../../shared/projects/projectTarget';
import type { ProjectTargetSpec } from '../../shared/projects/records';
import { Choice, TextField } from '../../ui';
import { execModeHint, execModeLabel, execModes } from '../page/stacks';
import { abiLabel, BOARD_ABIS, DESKTOP_ABIS } from './labels';
import { TargetKind } from './TargetKind';
import { withKind } from './targetKinds';

interface TargetFieldsProps {
  /**
   * Treated as read-only: a change produces a copy, and the fields show it once the parent passes
   * it back in.
   */
  target: ProjectTargetSpec;
  profiles: readonly ProfileRow[];
  /**
   * Unlike the project form's onChange, this one takes the whole target and not a partial change.
   */
  onChange: (target: ProjectTargetSpec) => void;
}

/** All settings of one build target. */
export function TargetFields({ target, profiles, onChange }: TargetFieldsProps) {
  // Worked out from the target on each render, so choosing another profile can switch labels, ABIs
  // and modes at once.
  const onDesktop = isHostExecutionTarget(target);
  // The spread order lets the change win over the old value. Fields that are not on screen are
  // carried along too, so a target_bin_path survives while the target counts as a desktop one.
  const change = (changes: Partial<ProjectTargetSpec>) => onChange({ ...target, ...changes });
  // Only the suggestions depend on this. Switching between desktop and board does not rewrite
  // target.abi here.
  const abis = onDesktop ? DESKTOP_ABIS : BOARD_ABIS;
  // Depends on the stack as well as the place, so the list can change with either of them.
  const modes = execModes(target.lang, onDesktop);
  // Both selects put the current value in front of the suggestions and use a Set to drop the
  // repeat. With the suggestions a and b and the current value b, the options are b, a; with the
  // current value c they are c, a, b. Without this, a value outside the list, including an empty
  // one, would have no matching option and the select would not show what is stored.
  return (
    <div className="ui-form">
      <div className="field-pair">
        <TextField
          id="inpTargetId"
          code
          label={say('Target ID')}
          placeholder="app"
          value={target.id}
          onChange={(id) => change({ id })}
        />
        <TextField
          id="inpTargetCwd"
          code
          label={say('Working Directory (cwd)')}
          placeholder="."
          value={target.cwd}
          onChange={(cwd) => change({ cwd })}
        />
      </div>
      <TargetKind
        ids={{ type: 'selTargetType', profile: 'selTargetProfile', stack: 'selTargetLang' }}
        kind={target}
        profiles={profiles}
        onChange={(kind) => onChange(withKind(target, kind))}
      />
      <TextField
        id="inpTargetName"
        label={say('Display Name')}
        placeholder="Target display name"
        value={target.name}
        onChange={(name) => change({ name })}
      />
      <div className="field-pair">
        <Choice
          id="selProjAbi"
          label={say('Target OS / ABI')}
          value={target.abi}
          onChange={(abi) => change({ abi })}
        >
          <optgroup
            label={onDesktop ? 'Desktop Host OS (macOS / Windows 11)' : 'Embedded ARM64 Linux (Target Board)'}
          >
            {[...new Set([target.abi, ...abis])].map((abi) => (
              <option key={abi} value={abi}>
                {abiLabel(abi)}
              </option>
            ))}
          </optgroup>
        </Choice>
        <Choice
          id="selProjExecMode"
          label={say('Target Execution Mode')}
          note={<span id="execModeHint">{execModeHint(target.mode)}</span>}
          value={target.mode}
          onChange={(mode) => change({ mode })}
        >
          {[...new Set([target.mode, ...modes])].map((mode) => (
            <option key={mode} value={mode}>
              {execModeLabel(mode)}
            </option>
          ))}
        </Choice>
      </div>
      <TextField
        id="inpProjBuildCmd"
        code
        label={onDesktop ? say('Build Command') : say('Cross-compilation Build Command')}
        placeholder={say('Auto-detect, e.g. cargo build --release --target aarch64-unknown-linux-musl')}
        value={target.build_cmd}
        onChange={(build_cmd) => change({ build_cmd })}
      />
      <div className="field-pair">
        <TextField
          id="inpTargetRunCmd"
          code
          label={say('Run Command')}
          placeholder="go run ."
          value={target.run_cmd}
          onChange={(run_cmd) => change({ run_cmd })}
        />
        <TextField
          id="inpProjHostArtifact"
          code
          label={say('Host Artifact Path')}
          placeholder="target/..."
          value={target.host_artifact}
          onChange={(host_artifact) => change({ host_artifact })}
        />
      </div>
      {!onDesktop && (
        <div id="fieldProjTargetBinPath">
          <TextField
            id="inpProjTargetBinPath"
            code
            label={say('Target Board Binary Path')}
            placeholder="/tmp/brenvik/..."
            value={target.target_bin_path}
            onChange={(target_bin_path) => change({ target_bin_path })}
          />
        </div>
      )}
    </div>
  );
}
