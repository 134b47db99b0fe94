/*
 * Collects the directory, id and kind of one more build target and hands it to the parent through
 * onAdd. There are two ways to the result: a draft built locally, or a target that the backend
 * scaffolds in an existing project. In both cases the parent receives a complete list together
 * with the added entry, so it need not know which way was taken. Errors from the backend stay in
 * this form.
 */
import { useState } from 'react';
import type { ProfileRow } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import { DESKTOP_PROFILE_ID } from '../../shared/projects/defaults';
import type { ProjectTargetSpec } from '../../shared/projects/records';
import { Button, Message, TextField, TickBox } from '../../ui';
import { useHub } from '../page/hubPage';
import { useSubmit } from '../page/useSubmit';
import { TargetKind } from './TargetKind';
import { type TargetKindFacts, withKind } from './targetKinds';

interface NewTargetFormProps {
  profiles: readonly ProfileRow[];
  /**
   * Undefined while the project does not exist yet. The scaffold option is then hidden and the
   * target can only become a draft.
   */
  projectId: string | undefined;
  targets: ProjectTargetSpec[];
  /**
   * The first argument replaces the parent's list; the second singles out the new entry in it.
   */
  onAdd: (targets: ProjectTargetSpec[], added: ProjectTargetSpec) => void;
  onCancel: () => void;
}

const FIRST_KIND: TargetKindFacts = {
  project_type: 'backend-service',
  target_profile: DESKTOP_PROFILE_ID,
  lang: 'go-api',
};

/** Describes one more build target. In a project its starter files can be written at once. */
export function NewTargetForm({ profiles, projectId, targets, onAdd, onCancel }: NewTargetFormProps) {
  const hub = useHub();
  const [cwd, setCwd] = useState('');
  const [id, setId] = useState('');
  const [kind, setKind] = useState(FIRST_KIND);
  // On by default, but without effect as long as there is no projectId, since the submit code
  // tests both.
  const [scaffolds, setScaffolds] = useState(true);
  const { isBusy, error, submit } = useSubmit();

  const confirmAddDraftTarget = () =>
    submit(async () => {
      if (!projectId || !scaffolds) {
        // The id falls back to the directory and then to 'app'. With no id and the directory
        // 'server', id and name become 'server'; with both blank, the target is 'app' in '.'.
        const added = emptyTarget(id || cwd || 'app', cwd, kind);
        onAdd([...targets, added], added);
        return undefined;
      }
      // Id and directory go out as typed, even when blank; the local fallbacks apply only to
      // drafts.
      const answer = await hub.backend('POST /api/projects/targets/scaffold', {
        project_id: projectId,
        target: { cwd, id, ...kind },
      });
      // Returning the text makes it the form's error. It leaves before onAdd, so the list stays
      // unchanged and the entries can be corrected.
      if (!answer.ok) return answer.error;
      hub.adopt(answer);
      const { scaffolded_target: added } = answer;
      hub.showToast('ok', say('Scaffolded target {id} in {cwd}.', { id: added.id, cwd: added.cwd }));
      // Passes on the backend's list instead of appending locally, so the parent continues with
      // what the answer contains.
      onAdd(answer.targets, added);
      return undefined;
    });

  return (
    <div id="addTargetInlineBox" className="new-target ui-form">
      <div className="field-pair">
        <TextField
          id="inpNewTargetCwd"
          code
          label={say('Working Directory (cwd)')}
          placeholder="server"
          value={cwd}
          onChange={setCwd}
        />
        <TextField
          id="inpNewTargetId"
          code
          label={say('Target ID')}
          placeholder="server"
          value={id}
          onChange={setId}
        />
      </div>
      <TargetKind
        ids={{ type: 'selNewTargetType', profile: 'selNewTargetProfile', stack: 'selNewTargetLang' }}
        kind={kind}
        profiles={profiles}
        onChange={setKind}
      />
      {projectId && (
        <TickBox id="chkNewTargetScaffold" checked={scaffolds} onChange={setScaffolds}>
          {say('Scaffold starter files in subdirectory (non-destructive)')}
        </TickBox>
      )}
      {error && <Message tone="err">{error}</Message>}
      <div className="button-row">
        <Button size="small" onClick={onCancel}>
          {say('Cancel')}
        </Button>
        <Button size="small" busy={isBusy} onClick={confirmAddDraftTarget}>
          {say('Create Target')}
        </Button>
      </div>
    </div>
  );
}

/** The service fills in what is left empty. */
function emptyTarget(id: string, cwd: string, kind: TargetKindFacts): ProjectTargetSpec {
  const blank = { abi: '', mode: '', build_cmd: '', run_cmd: '', host_artifact: '', target_bin_path: '' };
  // The blanks are spread last, so those six fields start empty whatever the kind brings along.
  // withKind is the same step that an existing target goes through when its kind changes.
  return withKind({ id, name: id, cwd: cwd || '.', ...kind, ...blank }, kind);
}
