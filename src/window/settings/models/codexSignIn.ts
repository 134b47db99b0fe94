import { atom } from 'jotai';
import type { CodexLoginAnswer } from '../../../shared/agents/providerRequests';
import { type CodexAuthState, signedOutOfCodex } from '../../../shared/agents/providerStatus';
import { say } from '../../../shared/language';
import type { WindowContext } from '../../state/context';
import { providerStatusAtom } from '../../state/settings';

const FALLBACK_CODEX_AUTH = signedOutOfCodex(
  say('Sign in with your ChatGPT Plus/Pro account in the browser to use OpenAI Codex subscription models.'),
);

/** Answers, polls and the core's notices all end in the provider status, so that there is one state to follow. */
export const codexAuthAtom = atom(
  (get) => get(providerStatusAtom)?.codexAuth ?? FALLBACK_CODEX_AUTH,
  (_get, set, codexAuth: CodexAuthState) =>
    set(providerStatusAtom, (known) => known && { ...known, codexAuth }),
);

export function isSignInActive({ state }: CodexAuthState): boolean {
  return state === 'starting' || state === 'waiting';
}

export function adoptLoginAnswer({ store }: WindowContext, answer: CodexLoginAnswer): void {
  if (!answer.ok) return;
  if (answer.status) store.set(providerStatusAtom, answer.status);
  else if (answer.codexAuth) store.set(codexAuthAtom, answer.codexAuth);
}

/** Polls while a sign-in is active and tells of its end, whoever brings the news. Returns what stops it. */
export function followSignIn(
  { store, core }: WindowContext,
  pollMs: number,
  onEnd?: (auth: CodexAuthState) => void,
): () => void {
  let timer: ReturnType<typeof setInterval> | undefined;
  const poll = async () => {
    const before = store.get(codexAuthAtom);
    const auth = await core.getCodexAuthStatus().catch(() => null);
    // What has come meanwhile is newer.
    if (auth && store.get(codexAuthAtom) === before) store.set(codexAuthAtom, auth);
  };
  const follow = () => {
    const auth = store.get(codexAuthAtom);
    if (isSignInActive(auth)) timer ??= setInterval(poll, pollMs);
    else if (timer !== undefined) {
      clearInterval(timer);
      timer = undefined;
      core.getProviderStatus().then(
        (status) => status && store.set(providerStatusAtom, status),
        () => {},
      );
      onEnd?.(auth);
    }
  };
  const unsubscribe = store.sub(codexAuthAtom, follow);
  follow();
  void poll();
  return () => {
    unsubscribe();
    clearInterval(timer);
  };
}
