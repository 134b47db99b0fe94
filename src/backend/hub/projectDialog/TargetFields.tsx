/*
 * Edits the settings of one build target as a controlled form: it holds no state, and an edit
 * hands the parent a complete new target. Whether the target runs on the host decides the ABI list
 * and its group label, the label of the build command and whether a path on the board is asked
 * for, and it also bears on the modes offered. Changes from TargetKind go through withKind, while
 * the other fields replace just their own value.
 */
import { t } from '../../../shared/language';
import { isHostExecutionTarget } from '../../../shared/projects/projectTarget';
import type { ProjectTargetSpec } from '../../../shared/projects/records';
import { Choice, TextField } from '../../../ui';
import type { ProfileRow } from '../page/answers';
import { execModeHint, execModeLabel, execModes } from '../page/stacks';
import { abiLabel, BOARD_ABIS, DESKTOP_ABIS } from './labels';
import { TargetKind } from './TargetKind';
import { withKind } from './targetKinds';

interface TargetFieldsProps {
  target: ProjectTargetSpec;
  profiles: readonly ProfileRow[];
  /**
   * Receives the whole target and not a patch. The target passed in is left unmodified.
   */
  onChange: (target: ProjectTargetSpec) => void;
}

/** All settings of one build target. */
export function TargetFields({ target, profiles, onChange }: TargetFieldsProps) {
  // Derived from the target on each render, so the fields below follow a change of kind at once.
  const onDesktop = isHostExecutionTarget(target);
  // Keeps all other fields: change({ cwd: 'app' }) yields the same target with a new cwd.
  // TargetKind bypasses it, because withKind works out the next target from the old one and the
  // new kind.
  const change = (changes: Partial<ProjectTargetSpec>) => onChange({ ...target, ...changes });
  // Only the suggestions. The options put the target's own ABI in front and use a Set to drop the
  // repeat: 'gnu.2.30' on a board gives 'gnu.2.30', 'musl', and a value outside the list gives
  // that value, 'musl', 'gnu.2.30'. Without this, a stored ABI that is not suggested would have no
  // option to match.
  const abis = onDesktop ? DESKTOP_ABIS : BOARD_ABIS;
  // Depends on the stack as well as on where the target runs. The current mode is added in the
  // same way, so a mode that no longer fits the stack stays visible until someone picks another.
  const modes = execModes(target.lang, onDesktop);
  // Leaving out the field for the board path does not in itself clear target_bin_path; the value
  // stays in the target.
  return (
    <div className="ui-form">
      <div className="field-pair">
        <TextField
          id="inpTargetId"
          code
          label={t('ui.32a09089e438')}
          placeholder="app"
          value={target.id}
          onChange={(id) => change({ id })}
        />
        <TextField
          id="inpTargetCwd"
          code
          label={t('ui.8b7e9773d583')}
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
        label={t('ui.18d67c992b71')}
        placeholder="Target display name"
        value={target.name}
        onChange={(name) => change({ name })}
      />
      <div className="field-pair">
        <Choice
          id="selProjAbi"
          label={t('ui.804507049c9b')}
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
          label={t('ui.4fde7f93480c')}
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
        label={onDesktop ? t('ui.2465a2f7d439') : t('ui.5d5956e94b4a')}
        placeholder={t('ui.3e012877449e')}
        value={target.build_cmd}
        onChange={(build_cmd) => change({ build_cmd })}
      />
      <div className="field-pair">
        <TextField
          id="inpTargetRunCmd"
          code
          label={t('ui.b141d6d2efa3')}
          placeholder="go run ."
          value={target.run_cmd}
          onChange={(run_cmd) => change({ run_cmd })}
        />
        <TextField
          id="inpProjHostArtifact"
          code
          label={t('ui.7bb02d9085b2')}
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
            label={t('ui.6fd3774ab540')}
            placeholder="/tmp/brenvik/..."
            value={target.target_bin_path}
            onChange={(target_bin_path) => change({ target_bin_path })}
          />
        </div>
      )}
    </div>
  );
}
