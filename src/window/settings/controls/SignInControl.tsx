/*
 * Draws where a subscription sign-in stands and lets a person start, cancel, finish or end it. The
 * state comes from an atom, so a button just asks the models service and the view follows when the
 * atom changes. Two kinds of waiting are kept apart: busy covers one request sent from here,
 * active covers the sign-in as a whole. Being signed in and having a sign-in active can be true
 * together, when someone signs in again.
 */
import { useAtomValue } from 'jotai';
import { Check, ExternalLink, KeyRound, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { localizeApiPayload, say } from '../../../shared/language';
import { Button, CopyButton, Tag, TextField, tooltip } from '../../../ui';
import { codexAuthAtom, isSignInActive } from '../models/codexSignIn';
import type { ControlProps } from './controlProps';
import { useBusy } from './useBusy';

/** The sign-in to a Codex subscription. */
export function SignInControl({ models }: ControlProps) {
  const auth = useAtomValue(codexAuthAtom);
  // The last two ids name the prompt that waits for an answer. The callback field needs both and
  // an active sign-in, and they are sent with the typed text so that it reaches that prompt.
  const { signedIn, userCode, url, loginId, promptId } = auth;
  // When signed in and active at once, the signed-in tag stays, Refresh Models and Sign Out go
  // away, and Cancel appears. The waiting tag is for someone not signed in yet.
  const isActive = isSignInActive(auth);
  // The buttons share this one flag, so a running model refresh also disables Sign Out and both
  // ways to sign in.
  const [isBusy, run] = useBusy();
  // The message below is localized from a copy, so the object held by the atom is not the one
  // handed over.
  return (
    <>
      <div className="settings-line">
        {signedIn && <Tag tone="ok">{say('● SIGNED IN (oauth · auth.json)')}</Tag>}
        {!signedIn && isActive && <Tag tone="ask">{say('◐ WAITING FOR BROWSER LOGIN…')}</Tag>}
        {!signedIn && !isActive && <Tag>{say('○ NOT SIGNED IN')}</Tag>}
        {signedIn && !isActive && (
          <>
            <Button
              size="small"
              icon={<RefreshCw />}
              busy={isBusy}
              tooltip={say('Refresh OpenAI Codex model catalog')}
              onClick={() => run(models.handleRefreshCodexModels())}
            >
              {say('Refresh Models')}
            </Button>
            <Button
              size="small"
              look="danger"
              disabled={isBusy}
              tooltip={say('Sign out and remove OpenAI Codex OAuth token from pi-agent/auth.json')}
              onClick={() => run(models.handleLogoutCodex())}
            >
              {say('Sign Out')}
            </Button>
          </>
        )}
      </div>
      <div className="settings-line">
        <Button
          look="primary"
          icon={<ExternalLink />}
          busy={isActive}
          disabled={isBusy}
          tooltip={say(
            'Open the OpenAI sign-in page in your default browser to sign in with a ChatGPT Plus/Pro account',
          )}
          onClick={() => run(models.handleStartCodexLogin('browser'))}
        >
          {signedIn ? say('Re-authenticate in Browser') : say('Sign in with ChatGPT (Browser)')}
        </Button>
        <Button
          icon={<KeyRound />}
          disabled={isBusy || isActive}
          tooltip={say('Sign in using an OpenAI one-time device code')}
          onClick={() => run(models.handleStartCodexLogin('device_code'))}
        >
          {say('Device Code')}
        </Button>
        {isActive && (
          <Button look="danger" disabled={isBusy} onClick={() => run(models.handleCancelCodexLogin())}>
            {say('Cancel')}
          </Button>
        )}
      </div>
      <p className="settings-note">{localizeApiPayload({ ...auth }).message}</p>
      {userCode && (
        <p>
          {say('Device Code:')} <code>{userCode}</code>
        </p>
      )}
      {url && (
        <div className="settings-entry">
          <a href={url} target="_blank" rel="noreferrer" {...tooltip(url)}>
            {url}
          </a>
          <CopyButton size="small" text={url} copiedLabel={say('Copied')}>
            {say('Copy Link')}
          </CopyButton>
        </div>
      )}
      {isActive && loginId && promptId && (
        <CallbackField
          isBusy={isBusy}
          onSubmit={(value) => run(models.handleSubmitCodexCode(loginId, promptId, value))}
        />
      )}
    </>
  );
}

/**
 * Takes the answer to a sign-in by hand. It is mounted just while a prompt waits, so its draft is
 * gone when the prompt is.
 */
function CallbackField({
  isBusy,
  onSubmit,
}: {
  /**
   * The parent's flag: a request from one of the parent's buttons blocks submitting here as well.
   */
  isBusy: boolean;
  /**
   * Has to settle when the request is done, since emptying the field waits for it.
   */
  onSubmit: (value: string) => Promise<void>;
}) {
  const [draft, setDraft] = useState('');
  const canSubmit = !isBusy && draft.trim() !== '';
  // Enter calls this without the button, so the condition is checked here again. The field is
  // emptied after the promise resolves, and a rejected one leaves the text in place.
  const submit = () => canSubmit && onSubmit(draft.trim()).then(() => setDraft(''));
  // Either form is passed on as typed, apart from spaces around it; nothing is taken out of the
  // address here.
  const hint = say('Paste http://localhost:1455/auth/callback?code=… or the code');
  return (
    <div className="settings-entry">
      <TextField
        code
        aria-label={hint}
        placeholder={hint}
        value={draft}
        onChange={setDraft}
        onKeyDown={(event) => event.key === 'Enter' && submit()}
      />
      <Button icon={<Check />} disabled={!canSubmit} onClick={submit}>
        {say('Submit Callback')}
      </Button>
    </div>
  );
}
