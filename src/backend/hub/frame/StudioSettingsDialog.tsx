/*
 * Edits the settings shared by all projects and posts them in one request. The outer component
 * waits for the payload because the form takes its starting values from it. On saving, the named
 * fields come from the submitted form and the tick box from state. A refusal stays visible in the
 * open dialog, while a success shows a toast and closes it.
 */
import { useAtomValue } from 'jotai';
import { Settings } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import type { JsonObject } from '../../../shared/settings/records';
import { Button, Choice, Dialog, Message, TextField, TickBox } from '../../../ui';
import type { ProjectsPayload } from '../page/answers';
import { useHub } from '../page/HubPage';
import { COMPILED_STACKS } from '../page/stacks';
import { payloadAtom } from '../page/state';
import { useSubmit } from '../page/useSubmit';
import { LanguageSettings } from './LanguageSettings';
import { RichText } from './RichText';

/** What holds for all projects. */
export function StudioSettingsDialog() {
  const payload = useAtomValue(payloadAtom);
  // Mounting the form only now matters: state set up without settings would not pick them up
  // later.
  return payload && <SettingsForm payload={payload} />;
}

/**
 * When the settings name no projects directory, the payload's default fills the field, and saving
 * then sends that text as the setting.
 */
function SettingsForm({ payload: { settings, default_projects_dir } }: { payload: ProjectsPayload }) {
  const hub = useHub();
  const { isBusy, error, submit } = useSubmit();
  // Read from the settings at the first render only; a payload that arrives while the dialog is
  // open does not undo the user's tick.
  const [syncsSkill, setSyncsSkill] = useState(settings.auto_sync_skill);
  const save = (form: FormData) =>
    submit(async () => {
      // The `name` of each field becomes a key of the request, so renaming a field changes what
      // the service receives. A target host "x" becomes { target_host: "x" }. `String` is there
      // because form entries may also be files by type.
      const texts: JsonObject = Object.fromEntries([...form].map(([name, value]) => [name, String(value)]));
      // Placed after the spread so that the boolean wins over a form entry of the same name, which
      // would be text.
      const answer = await hub.backend('POST /api/settings', { ...texts, auto_sync_skill: syncsSkill });
      hub.adopt(answer);
      // A returned text becomes the `error` of `useSubmit` and is shown below the fields;
      // returning undefined means that it went well.
      if (!answer.ok) return answer.error;
      hub.showToast('ok', t('ui.a6562fde44f3'));
      hub.closeDialog();
      return undefined;
    });
  return (
    <Dialog
      id="settingsDialog"
      title={t('ui.1f812cbff99f')}
      icon={<Settings />}
      width="form"
      onClose={hub.closeDialog}
      onSubmit={save}
      footer={
        <>
          <Button onClick={hub.closeDialog}>{t('ui.19766ed6ccb2')}</Button>
          <Button id="btnSaveSettings" look="primary" type="submit" busy={isBusy}>
            {t('ui.ec92e1dc9bb3')}
          </Button>
        </>
      }
    >
      <div className="ui-form">
        <TextField
          id="inpSetProjectsDir"
          name="default_projects_dir"
          code
          label={t('ui.03416f1ff5fd')}
          defaultValue={settings.default_projects_dir || default_projects_dir}
        />
        <TextField
          id="inpSetDownloadUrl"
          name="download_server_url"
          code
          label={t('ui.c77bf6a7545a')}
          placeholder={t('ui.c3d100119e22')}
          note={t('ui.9e20fd8d2f52')}
          defaultValue={settings.download_server_url}
        />
        <Choice
          id="selSetDefaultLang"
          name="default_lang"
          label={t('ui.3b28674052f9')}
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
          label={t('ui.db878c3c86f2')}
          placeholder={t('ui.b326b91a7d57')}
          defaultValue={settings.target_host}
        />
        <TextField
          id="inpSetIdeCmd"
          name="ide_command"
          code
          label={t('ui.594f8158c24c')}
          placeholder="agy"
          defaultValue={settings.ide_command}
        />
        <TickBox id="chkSetAutoSyncSkill" checked={syncsSkill} onChange={setSyncsSkill}>
          <RichText
            text={t('ui.3aaf618cfc81')}
            parts={{ folder: <code>.agents/skills/phyboard-am64x</code> }}
          />
        </TickBox>
        <LanguageSettings />
        {error && <Message tone="err">{error}</Message>}
      </div>
    </Dialog>
  );
}
