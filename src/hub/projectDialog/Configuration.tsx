/*
 * Renders the part of the project dialog that settles project type, hardware profile, application
 * style, tech stack, frontend and optional modules. It keeps no form state: values come in through
 * the form and the settled choices, and each edit goes back to the caller as a partial change.
 * Edits of type, profile and stack take the onKindChange path, because the project's first target
 * shares them; the others take onChange. Some fields appear only for certain settled values, such
 * as the frontend for the web style. If the stack of an existing project is unknown, a button
 * hands the question to the surrounding window through the hub.
 */
import { Bot } from 'lucide-react';
import { useState } from 'react';
import type { ProjectDialogMode } from '../../shared/hubMessages';
import { say } from '../../shared/language';
import { Button, Choice, Field, Message, Tag, TextArea } from '../../ui';
import { RichText } from '../frame/RichText';
import { useHub } from '../page/hubPage';
import { stackLabel } from '../page/stacks';
import { ModuleChoices } from '../projects/ModuleChoices';
import type { Choices, StackWishes } from './choices';
import { PROJECT_TYPES, projectTypeLabel, surfaceLabel } from './labels';
import type { ProjectForm } from './projectForm';

/**
 * The form holds what the user asked for and choices holds what can be had for it, so the two may
 * differ. The selects for profile, style and stack show the settled side, while the free texts and
 * the chosen modules come straight from the form.
 */
interface ConfigurationProps {
  form: ProjectForm;
  choices: Choices;
  mode: ProjectDialogMode;
  /**
   * Set only while an existing project is being edited. Without an id there is nothing an agent
   * could be pointed at, so an unknown stack in an import shows no agent button.
   */
  editedId: string | undefined;
  /**
   * Takes only the fields that changed; the caller merges them into the form. Use it for values
   * that have no bearing on the targets.
   */
  onChange: (changes: Partial<ProjectForm>) => void;
  /** For what the project's first target shares with it. */
  onKindChange: (changes: Partial<StackWishes>) => void;
}

/** What the project is, where it runs and what it is written in. */
export function Configuration(props: ConfigurationProps) {
  // Sending projectType, profile or lang through onChange instead of onKindChange would change the
  // form without carrying the new kind over to the first target.
  const { form, choices, mode, editedId, onChange, onKindChange } = props;
  const hub = useHub();
  // The profile is undefined when the catalog has no match for the form's wish. The select then
  // gets an extra option with the raw form.profile, so that its value still matches an option, and
  // the board interfaces stay hidden because there is nothing to list.
  const { profiles, profile, surfaces, surface, pending } = choices;
  return (
    <>
      <div className="field-pair">
        <Choice
          id="selProjType"
          name="project_type"
          label={say('Project Type')}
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
          label={say('Target Platform / Hardware Profile')}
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
        {say('Get more board profiles and versioned documentation packs from Catalog / Downloads')}
      </button>
      <div className="field-pair">
        <div id="surfaceField">
          <Choice
            id="surface"
            name="surface"
            label={say('Application Style')}
            value={surface}
            onChange={(next) => onChange({ surface: next })}
          >
            {mode !== 'new' && <option value="">{say('As it is')}</option>}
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
          label={say('Describe languages, libraries and execution mode')}
          rows={2}
          value={form.request}
          onChange={(request) => onChange({ request })}
        />
      )}
      {surface === 'web' && <FrontendChoice form={form} onChange={onChange} />}
      {pending.length > 0 && (
        <details id="stackPending" className="stack-pending">
          <summary>{say('Combinations awaiting verification')}</summary>
          <ul>
            {pending.map((note) => (
              <li key={note}>{note}</li>
            ))}
          </ul>
        </details>
      )}
      {Object.keys(choices.modules).length > 0 && (
        <Field label={say('Optional Modules (guides and skills)')}>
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

interface StackChoiceProps {
  /**
   * Read only for the stack the user wished for; the selected value comes from choices.
   */
  form: ProjectForm;
  choices: Choices;
  /**
   * Gets the bare stack id, which the parent wraps as { lang } and sends along the onKindChange
   * path.
   */
  onChange: (lang: string) => void;
}

function StackChoice({ form, choices, onChange }: StackChoiceProps) {
  // Tests the wish, not the settled value. If form.lang is 'go-api' and choices.stacks lacks it,
  // the select shows choices.lang while the note says that the go-api stack is not offered.
  // Testing choices.lang here would hide from the user that the wish was replaced.
  const isOffered = choices.stacks.includes(form.lang);
  return (
    <Choice
      id="selProjLang"
      name="lang"
      label={<span id="stackLabel">{say('Tech Stack')}</span>}
      note={
        !isOffered && (
          <span id="stackHelp">
            {say('{stack} is not offered for this target.', { stack: stackLabel(form.lang) })}
          </span>
        )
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
 * Rendered only while the settled style is 'web'. The component holds no state, so hiding it loses
 * nothing: both of its values live in the form.
 */
function FrontendChoice({ form, onChange }: Pick<ConfigurationProps, 'form' | 'onChange'>) {
  // Picking another option sends only { frontend }, so a description typed under 'custom' stays in
  // form.frontendRequest and is there again when the user returns to it.
  return (
    <div id="frontendField" className="ui-form">
      <Choice
        id="frontend"
        name="frontend"
        label={say('Browser Frontend (built on development host)')}
        value={form.frontend}
        onChange={(frontend) => onChange({ frontend })}
      >
        <option value="react">TypeScript + React</option>
        <option value="static">HTML / CSS / JavaScript</option>
        <option value="custom">{say('Other / Describe…')}</option>
      </Choice>
      {form.frontend === 'custom' && (
        <TextArea
          id="frontendRequest"
          label={say('Describe the frontend framework and build process')}
          rows={2}
          value={form.frontendRequest}
          onChange={(frontendRequest) => onChange({ frontendRequest })}
        />
      )}
    </div>
  );
}

/**
 * The names serve as React keys, so they have to be distinct. An empty list, which is also what a
 * profile without peripherals yields, still shows the heading and the note, just without tags.
 */
function BoardInterfaces({ names }: { names: readonly string[] }) {
  return (
    <div id="fieldBoardInterfacesBox" className="ui-field">
      <span className="ui-field-label">
        {say('Public Interfaces and Capabilities from Selected Board Profile')}
      </span>
      <div id="profileInterfacesBox" className="tag-list">
        {names.map((name) => (
          <Tag key={name}>{name}</Tag>
        ))}
      </div>
      <span className="ui-field-note">
        <RichText
          text={say(
            'Board interfaces (GPIO, UART/RS-485, SPI, I²C, CAN, Ethernet, RTC, TPM, Watchdog, LED, Button, remoteproc, etc.) are defined by the selected board profile ({profile}) and automatically injected into AI skills and {snapshot}.',
          )}
          parts={{
            profile: <code>ipc-profile.json</code>,
            snapshot: <code>.agents/hardware-profile.json</code>,
          }}
        />
      </span>
    </div>
  );
}

/** Leaves it to an agent to find out what a project is. Agents run in the window around this page. */
function AskAgent({ projectId }: { projectId: string }) {
  // This is the hub's link to the surrounding window and hides the global window within this
  // component.
  const { window } = useHub();
  // Turns true on a click in a page that stands alone and is not reset here, so the hint stays
  // until the component unmounts.
  const [isRefused, setRefused] = useState(false);
  const askAgentForStack = () => {
    // Sends the request and waits for no answer. On a page without a frame tell does nothing, so
    // without this check a click would have no visible effect.
    if (window.isFramed) window.tell({ type: 'torvane:identify-stack', projectId });
    else setRefused(true);
  };
  return (
    <div>
      <Button id="btnIdentifyStack" icon={<Bot />} onClick={askAgentForStack}>
        {say('Ask Agent · Inspect and configure')}
      </Button>
      {isRefused && (
        <Message tone="run">
          {say('Open this project in the Pelm desktop app to inspect and configure it with an agent.')}
        </Message>
      )}
    </div>
  );
}
