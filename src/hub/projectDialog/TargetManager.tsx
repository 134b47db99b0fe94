/*
 * Edits the list of build targets that the project form holds. The list belongs to the parent: a
 * change, removal, rescan or addition makes a new array for onChange, and just the selection, the
 * open add form and the rescan notice are kept here. A rescan takes one of two paths, depending on
 * whether there is a project id. The active target is shown in TargetFields, whose edits come back
 * through the same replace helper that the tick boxes use.
 */
import { Plus, RefreshCw, X } from 'lucide-react';
import { useState } from 'react';
import type { ProfileRow } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import type { ProjectTargetSpec } from '../../shared/projects/records';
import { Button, Count, classNames, IconButton, Message, Tag, TickBox } from '../../ui';
import { useHub } from '../page/hubPage';
import { useSubmit } from '../page/useSubmit';
import { NewTargetForm } from './NewTargetForm';
import { type DraftTarget, draftTargets, type ProjectForm } from './projectForm';
import { TargetFields } from './TargetFields';

interface TargetManagerProps {
  form: ProjectForm;
  profiles: readonly ProfileRow[];
  /** None while a folder is being imported. */
  projectId: string | undefined;
  /**
   * Gets the complete new list, which takes the place of the old one.
   */
  onChange: (targets: DraftTarget[]) => void;
  /** Looks for targets in a folder that is no project yet. */
  onScanAgain: () => Promise<string | undefined>;
}

/** The build targets of the project as they will be written when the form is sent. */
export function TargetManager({ form, profiles, projectId, onChange, onScanAgain }: TargetManagerProps) {
  const { backend } = useHub();
  const { targets } = form;
  const [activeKey, setActiveKey] = useState<string>();
  const [isAdding, setAdding] = useState(false);
  const { isBusy, error, submit } = useSubmit();
  const [hasRescanned, setRescanned] = useState(false);
  // Falls back to the first target when nothing is picked yet or the picked key is gone, as after
  // a rescan, where each draft gets a new key. It is undefined for an empty list, and then no
  // fields are shown.
  const active = targets.find(({ key }) => key === activeKey) ?? targets[0];

  // Finds the target by object identity, so it needs an object out of the current list; a copy
  // would match nothing and the list would go out unchanged. The other targets keep their place
  // and identity.
  const replace = (target: DraftTarget, changes: Partial<DraftTarget>) =>
    onChange(targets.map((other) => (other === target ? { ...target, ...changes } : other)));
  const rescanDraftTargets = () =>
    submit(async () => {
      // Takes the old notice down first, so that a failed rescan does not leave the success of an
      // earlier one on screen.
      setRescanned(false);
      // Without a project id the parent does the scan and fills in the targets itself. It answers
      // a refusal text or nothing, and the notice appears when nothing came back.
      if (!projectId) {
        const refusal = await onScanAgain();
        setRescanned(!refusal);
        return refusal;
      }
      const answer = await backend('POST /api/projects/targets/rescan', {
        project_id: projectId,
        persist: false,
      });
      if (!answer.ok) return answer.error;
      // Replaces the whole list, so edits to the old targets that were not sent yet are gone.
      onChange(draftTargets(answer.targets));
      setRescanned(true);
      return undefined;
    });
  // Takes the full list with the new target in it, since the drafts made from it replace all
  // earlier ones. Their keys are fresh, so the new target has to be looked up by its id to become
  // the active one.
  const add = (specs: ProjectTargetSpec[], added: ProjectTargetSpec) => {
    const drafts = draftTargets(specs);
    onChange(drafts);
    setActiveKey(drafts.find(({ spec }) => spec.id === added.id)?.key);
    setAdding(false);
  };

  return (
    <section id="importAdvancedBox" className="target-manager">
      <header className="target-heading">
        <h3>{say('Targets (ipc-deploy.json)')}</h3>
        <Count id="targetsCountBadge">{targets.length}</Count>
        <Button
          id="btnRescanTargets"
          size="small"
          look="plain"
          icon={<RefreshCw />}
          busy={isBusy}
          onClick={rescanDraftTargets}
        >
          {say('Rescan')}
        </Button>
        <Button
          id="btnToggleAddTarget"
          size="small"
          look="plain"
          icon={<Plus />}
          aria-expanded={isAdding}
          onClick={() => setAdding(!isAdding)}
        >
          {say('Add Target')}
        </Button>
      </header>
      {error && <Message tone="err">{error}</Message>}
      {hasRescanned && (
        <Message tone="ok" onDismiss={() => setRescanned(false)}>
          {say('Rescanned 2 levels: {count} target(s) in project.', { count: targets.length })}
        </Message>
      )}
      {isAdding && (
        <NewTargetForm
          profiles={profiles}
          projectId={projectId}
          targets={targets.map(({ spec }) => spec)}
          onAdd={add}
          onCancel={() => setAdding(false)}
        />
      )}
      <ul id="targetsListBox" className="target-list">
        {targets.map((target) => (
          <li key={target.key} className={classNames(target === active && 'active')}>
            {!projectId && (
              <TickBox
                aria-label={say('Import {name}', { name: target.spec.name })}
                checked={target.isChosen}
                onChange={(isChosen) => replace(target, { isChosen })}
              />
            )}
            <button type="button" className="target-name" onClick={() => setActiveKey(target.key)}>
              <strong>{target.spec.name}</strong> <code>{target.spec.cwd}</code>
            </button>
            {target === active && <Tag tone="accent">{say('Active target')}</Tag>}
            {targets.length > 1 && (
              <IconButton
                size="row"
                label={say('Remove target')}
                icon={<X />}
                onClick={() => onChange(targets.filter((other) => other !== target))}
              />
            )}
          </li>
        ))}
      </ul>
      {active && (
        <TargetFields
          key={active.key}
          target={active.spec}
          profiles={profiles}
          onChange={(spec) => replace(active, { spec })}
        />
      )}
    </section>
  );
}
