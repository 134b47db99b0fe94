/*
 * Draws the part of the project dialog that settles type, target, surface, stack and modules. It
 * keeps none of these values itself: `form` holds what was entered, `choices` what is offered and
 * in effect, and each control reports a change upwards and shows it once new props arrive. Type,
 * profile and stack go through `onKindChange`, the other fields through `onChange`. Which further
 * fields appear depends on the stack, surface and profile in effect.
 */
import type { ProjectDialogMode } from '../../../shared/hubMessages';
import { t } from '../../../shared/language';
import { Choice, Field, Tag, TextArea } from '../../../ui';
import { useHub } from '../page/HubPage';
import { stackLabel } from '../page/stacks';
import { ModuleChoices } from '../projects/ModuleChoices';
import { AskAgent } from './AskAgent';
import type { Choices, StackWishes } from './choices';
import { PROJECT_TYPES, projectTypeLabel, surfaceLabel } from './labels';
import type { ProjectForm } from './projectForm';

interface ConfigurationProps {
  /**
   * What was entered, even where it is no longer on offer.
   */
  form: ProjectForm;
  /**
   * What is possible with those entries. Its `lang` can differ from the form's, and the stack
   * control shows this one.
   */
  choices: Choices;
  /**
   * Any mode but 'new' adds an empty surface option, so that a project without a surface can be
   * shown as it is.
   */
  mode: ProjectDialogMode;
  /**
   * Without an id there is no project to ask an agent about, so the offer stays hidden even when
   * the stack is unknown.
   */
  editedId: string | undefined;
  /**
   * Gets just the fields that changed, such as { surface: 'web' }; merging them into the form is
   * up to the caller.
   */
  onChange: (changes: Partial<ProjectForm>) => void;
  /** For what the project's first target shares with it. */
  onKindChange: (changes: Partial<StackWishes>) => void;
}

/** What the project is, where it runs and what it is written in. */
export function Configuration(props: ConfigurationProps) {
  const { form, choices, mode, editedId, onChange, onKindChange } = props;
  const hub = useHub();
  // `profile` is undefined when the form's profile is not on offer. Its bare id then becomes an
  // extra first option: with "x" entered and a and b offered, the list reads x, a, b with x
  // selected. Without that option the select would have no entry for its value. The board's
  // interfaces are left out in this case, as they are for a desktop profile.
  const { profiles, profile, surfaces, surface, pending } = choices;
  return (
    <>
      <div className="field-pair">
        <Choice
          id="selProjType"
          name="project_type"
          label={t('ui.8f00331ea2d6')}
          value={form.projectType}
          onChange={(projectType) => onKindChange({ projectType })}
        >
          {PROJECT_TYPES.map((type) => (
            <option key={type} value={type}>
              {projectTypeLabel(type)}
            </option>
          ))}
        </Choice>
        <Choice
          id="selProjProfile"
          name="target_profile"
          label={t('ui.66e4be03c581')}
          value={profile?.id ?? form.profile}
          onChange={(id) => onKindChange({ profile: id })}
        >
          {!profile && <option value={form.profile}>{form.profile}</option>}
          {profiles.map(({ id, name }) => (
            <option key={id} value={id}>
              {name ?? id}
            </option>
          ))}
        </Choice>
      </div>
      <button type="button" className="hub-link" onClick={() => hub.openDialog({ kind: 'catalog' })}>
        {t('ui.954972bb453d')}
      </button>
      <div className="field-pair">
        <div id="surfaceField">
          <Choice
            id="surface"
            name="surface"
            label={t('ui.34403a6de5b9')}
            value={surface}
            onChange={(next) => onChange({ surface: next })}
          >
            {mode !== 'new' && <option value="">{t('ui.c55e278e7eae')}</option>}
            {surfaces.map((id) => (
              <option key={id} value={id}>
                {surfaceLabel(id)}
              </option>
            ))}
          </Choice>
        </div>
        <StackChoice form={form} choices={choices} onChange={(lang) => onKindChange({ lang })} />
      </div>
      {choices.lang === 'unknown' && editedId && <AskAgent projectId={editedId} />}
      {choices.lang === 'custom' && (
        <TextArea
          id="stackRequest"
          label={t('ui.82b590e39769')}
          rows={2}
          value={form.request}
          onChange={(request) => onChange({ request })}
        />
      )}
      {surface === 'web' && <FrontendChoice form={form} onChange={onChange} />}
      {pending.length > 0 && (
        <details id="stackPending" className="stack-pending">
          <summary>{t('ui.cd4d4e30b1b6')}</summary>
          <ul>
            {pending.map((note) => (
              <li key={note}>{note}</li>
            ))}
          </ul>
        </details>
      )}
      {Object.keys(choices.modules).length > 0 && (
        <Field label={t('ui.e023bf1cb8a0')}>
          {() => (
            <ModuleChoices
              id="projectModules"
              modules={choices.modules}
              chosen={form.modules}
              onChange={(modules) => onChange({ modules })}
            />
          )}
        </Field>
      )}
      {profile && !profile.is_desktop && <BoardInterfaces names={profile.peripherals ?? []} />}
    </>
  );
}

/**
 * `onChange` gets the bare stack id; `Configuration` wraps it as { lang } for `onKindChange`.
 */
interface StackChoiceProps {
  form: ProjectForm;
  choices: Choices;
  onChange: (lang: string) => void;
}

function StackChoice({ form, choices, onChange }: StackChoiceProps) {
  // Tests the entered stack, not the one in effect. With "go" entered, only c and cpp offered and
  // c in effect, the select shows c and the note names go, so the user learns why the entry is not
  // selected.
  const isOffered = choices.stacks.includes(form.lang);
  return (
    <Choice
      id="selProjLang"
      name="lang"
      label={<span id="stackLabel">{t('ui.df5a8e6cbd75')}</span>}
      note={
        !isOffered && <span id="stackHelp">{t('ui.89bfebcfe6a0', { stack: stackLabel(form.lang) })}</span>
      }
      value={choices.lang}
      onChange={onChange}
    >
      {choices.stacks.map((stack) => (
        <option key={stack} value={stack}>
          {stackLabel(stack)}
        </option>
      ))}
    </Choice>
  );
}

/**
 * Rendered for the 'web' surface only. Picking another frontend reports `frontend` alone, so a
 * description typed for 'custom' is not cleared from here when its field disappears.
 */
function FrontendChoice({ form, onChange }: Pick<ConfigurationProps, 'form' | 'onChange'>) {
  return (
    <div id="frontendField" className="ui-form">
      <Choice
        id="frontend"
        name="frontend"
        label={t('ui.8d27da4c293d')}
        value={form.frontend}
        onChange={(frontend) => onChange({ frontend })}
      >
        <option value="react">TypeScript + React</option>
        <option value="static">HTML / CSS / JavaScript</option>
        <option value="custom">{t('ui.01566bbd8563')}</option>
      </Choice>
      {form.frontend === 'custom' && (
        <TextArea
          id="frontendRequest"
          label={t('ui.5b2425d513ba')}
          rows={2}
          value={form.frontendRequest}
          onChange={(frontendRequest) => onChange({ frontendRequest })}
        />
      )}
    </div>
  );
}

/**
 * For information only, as nothing here can be changed. An empty list still shows the label and
 * the note, and the names must be unique because they serve as keys.
 */
function BoardInterfaces({ names }: { names: readonly string[] }) {
  return (
    <div id="fieldBoardInterfacesBox" className="ui-field">
      <span className="ui-field-label">{t('ui.ec6340e809df')}</span>
      <div id="profileInterfacesBox" className="tag-list">
        {names.map((name) => (
          <Tag key={name}>{name}</Tag>
        ))}
      </div>
      <span className="ui-field-note">{t('ui.694477ae1506')}</span>
    </div>
  );
}
