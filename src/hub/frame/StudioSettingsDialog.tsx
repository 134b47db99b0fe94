/*
 * Shows the settings shared by all projects and saves them in one request. Text fields and choices
 * keep their own values until the form is submitted, while the tick box lives in React state;
 * `save` joins the two. The hub adopts the answer, and the dialog closes only after a successful
 * save.
 */
import { useAtomValue } from 'jotai';
import { Settings } from 'lucide-react';
import { useState } from 'react';
import type { ProjectsPayload } from '../../shared/answers/projects';
import { say } from '../../shared/language';
import type { JsonObject } from '../../shared/settings/records';
import { Button, Choice, Dialog, Message, TextField, TickBox } from '../../ui';
import { useHub } from '../page/hubPage';
import { COMPILED_STACKS } from '../page/stacks';
import { payloadAtom } from '../page/state';
import { useSubmit } from '../page/useSubmit';
import { LanguageSettings } from './LanguageSettings';
import { RichText } from './RichText';

/** What holds for all projects. */
export function StudioSettingsDialog() {
  const payload = useAtomValue(payloadAtom);
  // The form mounts only once there is a payload, because its fields take their default values at
  // mount. A payload that arrives later does not overwrite what the user has typed.
  return payload && <SettingsForm payload={payload} />;
}

/**
 * Two values share a name here: the one inside `settings` is the saved choice, and the one beside
 * it fills the field when that choice is empty.
 */
function SettingsForm({ payload: { settings, default_projects_dir } }: { payload: ProjectsPayload }) {
  const hub = useHub();
  const { isBusy, error, submit } = useSubmit();
  // Starts from the saved setting and is then independent of it, so closing the dialog without
  // saving drops the change.
  const [syncsSkill, setSyncsSkill] = useState(settings.auto_sync_skill);
  const save = (form: FormData) =>
    submit(async () => {
      // The `name` of each field is the key that is sent, so renaming a field changes the request.
      // Form values may be text or files by type, and `String` makes them fit for JSON: a host
      // field holding "board.local" becomes `target_host: "board.local"`. An emptied field is sent
      // as an empty text, not left out.
      const texts: JsonObject = Object.fromEntries([...form].map(([name, value]) => [name, String(value)]));
      // The tick box is added as a real boolean, after the texts, so it would win over a form
      // field of the same name.
      const answer = await hub.backend('POST /api/settings', { ...texts, auto_sync_skill: syncsSkill });
      hub.adopt(answer);
      // Leaving here with the error text skips the toast and the closing, so the dialog stays open
      // with the user's entries.
      if (!answer.ok) return answer.error;
      hub.showToast('ok', say('Global environment and download server settings saved.'));
      hub.closeDialog();
      return undefined;
    });
  return (
    <Dialog
      id="settingsDialog"
      title={say('Studio Settings (Global Development Environment)')}
      icon={<Settings />}
      width="form"
      onClose={hub.closeDialog}
      onSubmit={save}
      footer={
        <>
          <Button onClick={hub.closeDialog}>{say('Cancel')}</Button>
          <Button id="btnSaveSettings" look="primary" type="submit" busy={isBusy}>
            {say('Save Settings')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <TextField
          id="inpSetProjectsDir"
          name="default_projects_dir"
          code
          label={say('Default Projects Directory')}
          defaultValue={settings.default_projects_dir || default_projects_dir}
        />
        <TextField
          id="inpSetDownloadUrl"
          name="download_server_url"
          code
          label={say('Download Server Catalog URL (Download and Skill Update Server URL)')}
          placeholder={say('e.g. https://resources.example.com/catalog.json')}
          note={say(
            'Manage hardware profiles, board documentation, feature modules, and AI skills / tools versions.',
          )}
          defaultValue={settings.download_server_url}
        />
        <Choice
          id="selSetDefaultLang"
          name="default_lang"
          label={say('Default Programming Language')}
          defaultValue={settings.default_lang}
        >
          {COMPILED_STACKS.map(([id, label]) => (
            <option key={id} value={id}>
              {label}
            </option>
          ))}
        </Choice>
        <TextField
          id="inpSetTargetHost"
          name="target_host"
          code
          label={say('Default Target Host / mDNS')}
          placeholder={say('e.g. phyboard-am64x.local')}
          defaultValue={settings.target_host}
        />
        <TextField
          id="inpSetIdeCmd"
          name="ide_command"
          code
          label={say('Preferred External AI IDE Command')}
          placeholder="agy"
          defaultValue={settings.ide_command}
        />
        <TickBox id="chkSetAutoSyncSkill" checked={syncsSkill} onChange={setSyncsSkill}>
          <RichText
            text={say('Automatically sync hardware skills when opening or creating projects ({folder})')}
            parts={{ folder: <code>.agents/skills/phyboard-am64x</code> }}
          />
        </TickBox>
        <LanguageSettings />
        {error && <Message tone="err">{error}</Message>}
      </div>
    </Dialog>
  );
}
