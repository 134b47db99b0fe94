/*
 * Runs the sign-in to a Codex subscription in the background and keeps what the user is to see of
 * it. `#begin` starts a run, the runtime's events arrive in `#hear` and its questions in
 * `#answer`, and each of them changes the one view from which the status is read. `#running` holds
 * the current run, so a second start joins it. Sign-out first ends that run and refuses new ones
 * until it is done.
 */
import { randomUUID } from 'node:crypto';
import type { AuthEvent, AuthPrompt } from '@earendil-works/pi-ai';
import type { CodexAuthState, CodexLoginMethod } from '../../../shared/agents/providerStatus';
import { CODEX_PROVIDER } from '../../../shared/agents/providers';
import { errorText } from '../../../shared/errorText';
import {
  type AuthoredText,
  uiMessage,
  uiText,
  withLanguageMetadata,
} from '../../../shared/language/authoredText';
import { withSignal } from '../calls/signals';
import { type AgentRuntime, refreshCodexCatalog } from './agentRuntime';

const SIGN_IN_HOST = 'auth.openai.com';
/**
 * Ten minutes for the whole sign-in, so that one the user has left does not block the next for
 * good.
 */
const FORGOTTEN_AFTER_MS = 600_000;
/**
 * After this the start answers even with nothing to show; the sign-in itself goes on.
 */
const START_ANSWERS_WITHIN_MS = 3_500;
const CATALOG_REFRESH_MS = 12_000;
/**
 * Spread into the view when a run begins or ends, so that no page, code or prompt of an earlier
 * run stays visible.
 */
const NOTHING_TO_SHOW = { url: null, userCode: null, promptId: null };

/**
 * `signedIn` is left out because it is read from the credential file for each status and would go
 * stale here.
 */
type View = Omit<CodexAuthState, 'provider' | 'signedIn' | 'message' | '_kestMessages'> & {
  message: AuthoredText;
};

export interface SignInParts {
  runtime: Pick<AgentRuntime, 'getPiModelRuntime' | 'hasCodexOAuthCredential'>;
  /** Shows a page in the user's browser. */
  openPage(url: string): void;
  /** A sign-in has ended, in whichever way. */
  onEnded(): void;
  /**
   * Called when the credential is gone and the view is idle again, so a status read from here is
   * already the new one.
   */
  onSignedOut(): void;
}

/** One run of the runtime's sign-in. */
interface Attempt {
  method: CodexLoginMethod;
  /**
   * Aborted by a cancel as well as by the time limit.
   */
  signal: AbortSignal;
  /** There is something to show the user: the start need not wait any longer. */
  ready(): void;
}

/** Signing in to a Codex subscription and out of it, one at a time. The runtime does it; this answers its questions. */
export class CodexSignIn {
  #view: View = {
    state: 'idle',
    loginId: null,
    ...NOTHING_TO_SHOW,
    message: uiText(
      'Sign in with your ChatGPT Plus/Pro account in the browser to use OpenAI Codex subscription models.',
    ),
  };
  /**
   * `ended` resolves only after the outcome is in the view and `onEnded` has been called.
   */
  #running: { stop: AbortController; ended: Promise<void> } | undefined;
  /**
   * Set only while the runtime waits for a pasted code.
   */
  #answerPrompt: ((value: string) => void) | undefined;
  /**
   * A count and not a flag: with two sign-outs at once, the first to finish must not let a sign-in
   * start during the second.
   */
  #signOuts = 0;

  constructor(private readonly parts: SignInParts) {}

  /**
   * The signed-in text replaces the stored message only while idle, so a failed attempt still
   * shows its reason when an older credential exists.
   */
  getCodexAuthStatus(): CodexAuthState {
    const signedIn = this.parts.runtime.hasCodexOAuthCredential();
    const { state, message } = this.#view;
    return withLanguageMetadata({
      provider: CODEX_PROVIDER,
      signedIn,
      ...this.#view,
      message: signedIn && state === 'idle' ? uiMessage('provider.auth.signedIn') : message,
    } as const);
  }

  /** Answers once there is something to show. While a sign-in runs, its page opens again instead. */
  async startCodexLogin(method: CodexLoginMethod = 'browser'): Promise<CodexAuthState> {
    if (this.#signOuts > 0) throw new Error('Sign-out is in progress.');
    if (!this.#running) await this.#begin(method);
    else if (this.#view.url) this.parts.openPage(this.#view.url);
    return this.getCodexAuthStatus();
  }

  /**
   * Both ids must fit, so an answer meant for an earlier question is refused. The status returned
   * may still say `waiting`, as the runtime goes on with the code afterwards.
   */
  submitCodexLoginCode(loginId: string, promptId: string, value: string): CodexAuthState {
    const isAsked = loginId === this.#view.loginId && promptId === this.#view.promptId;
    if (!isAsked || !this.#answerPrompt) throw new Error('No matching login prompt');
    this.#answerPrompt(value.trim());
    return this.getCodexAuthStatus();
  }

  /**
   * Without an id it cancels whatever runs, as sign-out does. It waits for the end, so the status
   * returned is the final one.
   */
  async cancelCodexLogin(loginId?: string | null): Promise<CodexAuthState> {
    if (loginId && this.#view.loginId && loginId !== this.#view.loginId) throw new Error('No matching login');
    this.#running?.stop.abort();
    await this.#running?.ended;
    return this.getCodexAuthStatus();
  }

  async logoutCodex(): Promise<CodexAuthState> {
    this.#signOuts += 1;
    try {
      await this.cancelCodexLogin();
      // Only once the run is over, or a late sign-in could store a credential after this removal.
      await (await this.parts.runtime.getPiModelRuntime()).logout(CODEX_PROVIDER);
      const message = uiMessage('provider.auth.signedOut');
      this.#show({ state: 'idle', loginId: null, ...NOTHING_TO_SHOW, message });
      this.parts.onSignedOut();
      return this.getCodexAuthStatus();
    } finally {
      // Also after a failure, which would otherwise block sign-ins for good.
      this.#signOuts -= 1;
    }
  }

  async #begin(method: CodexLoginMethod): Promise<void> {
    const message = uiMessage(
      method === 'device_code' ? 'provider.auth.startDevice' : 'provider.auth.startBrowser',
    );
    this.#show({ state: 'starting', loginId: randomUUID(), ...NOTHING_TO_SHOW, message });
    const stop = new AbortController();
    let patience: NodeJS.Timeout | undefined;
    // Resolved by whichever comes first: something to show, the end of the run or the timer. Later
    // calls of `ready` do nothing.
    await new Promise<void>((ready) => {
      patience = setTimeout(ready, START_ANSWERS_WITHIN_MS);
      const limits = { signal: stop.signal, timeoutMs: FORGOTTEN_AFTER_MS };
      const ended = withSignal(limits, (signal) => this.#run({ method, signal, ready })).then((outcome) => {
        // Cleared before `onEnded`, so that its listener finds the run over and can start another.
        this.#running = undefined;
        this.#answerPrompt = undefined;
        this.#show({ ...outcome, ...NOTHING_TO_SHOW });
        ready();
        this.parts.onEnded();
      });
      // Set without a pause since the check in `startCodexLogin`, so two starts cannot both begin.
      // The `then` above runs later and cannot be overwritten by this.
      this.#running = { stop, ended };
    });
    clearTimeout(patience);
  }

  async #run(attempt: Attempt): Promise<Pick<View, 'state' | 'message'>> {
    const { signal } = attempt;
    try {
      const runtime = await this.parts.runtime.getPiModelRuntime();
      // Loading the runtime takes time; a cancel meanwhile must not lead to a login page.
      signal.throwIfAborted();
      await runtime.login(CODEX_PROVIDER, 'oauth', {
        signal,
        notify: (event) => this.#hear(event, attempt),
        prompt: (prompt) => this.#answer(prompt, attempt),
      });
      // The credential is stored by now, so a failed refresh of the model list does not spoil the
      // sign-in.
      await refreshCodexCatalog(runtime, { force: true, timeoutMs: CATALOG_REFRESH_MS }).catch(() => {});
      return { state: 'succeeded', message: uiMessage('provider.auth.succeeded') };
    } catch (error) {
      // The runtime quotes answers that it cannot use, tokens and all.
      const detail = errorText(error).replace(/(_token":")[^"]+/g, '$1[REDACTED]');
      console.error('[ProviderManager] Codex OAuth login error:', detail);
      // Whatever error the abort brought about, the user sees a cancelled sign-in and not a failed
      // one.
      return signal.aborted
        ? { state: 'cancelled', message: uiMessage('provider.auth.cancelled') }
        : { state: 'failed', message: uiMessage('provider.auth.failed', { detail }) };
    }
  }

  #hear(event: AuthEvent, { signal, ready }: Attempt): void {
    if (signal.aborted) return;
    if (event.type === 'device_code') {
      const complete = 'verificationUriComplete' in event && event.verificationUriComplete;
      this.#openPage(String(complete || event.verificationUri), event.userCode);
      this.#show({
        state: 'waiting',
        message: uiMessage('provider.auth.enterCode', { code: event.userCode }),
      });
      ready();
      return;
    }
    // `ready` is not called here: the start waits on for the prompt that takes a pasted code, so
    // that its answer can hold both.
    if (event.type === 'auth_url') this.#openPage(event.url, null);
    this.#show({ state: 'waiting', message: uiMessage('provider.auth.completeBrowser') });
  }

  /**
   * The host must match exactly. A throw here passes through the runtime's `notify` and ends the
   * login as failed.
   */
  #openPage(url: string, userCode: string | null): void {
    const page = URL.canParse(url) ? new URL(url) : undefined;
    if (page?.protocol !== 'https:' || page.host !== SIGN_IN_HOST) throw new Error('Unexpected login URL');
    this.#show({ url, userCode });
    this.parts.openPage(url);
  }

  async #answer(prompt: AuthPrompt, { method, signal, ready }: Attempt): Promise<string> {
    // The runtime asks which way to sign in, and the method chosen at the start answers for the
    // user.
    if (prompt.type === 'select' && prompt.options.some(({ id }) => id === method)) return method;
    if (prompt.type !== 'manual_code') throw new Error('Unsupported login prompt');
    this.#show({ state: 'waiting', promptId: randomUUID() });
    ready();
    return this.#pastedCode(prompt.signal ? [signal, prompt.signal] : [signal]);
  }

  /** The runtime withdraws its question when the browser has called back by itself. */
  #pastedCode(signals: AbortSignal[]): Promise<string> {
    return new Promise((resolve, reject) => {
      const settle = (value?: string) => {
        for (const signal of signals) signal.removeEventListener('abort', withdraw);
        this.#answerPrompt = undefined;
        this.#show({ promptId: null });
        // Only `undefined` means withdrawn; an empty string still counts as an answer.
        if (value === undefined) reject(new Error('Login cancelled'));
        else resolve(value);
      };
      const withdraw = () => settle();
      this.#answerPrompt = settle;
      for (const signal of signals) signal.addEventListener('abort', withdraw);
      // A signal that was aborted earlier fires no event any more, so it has to be asked.
      if (signals.some((signal) => signal.aborted)) withdraw();
    });
  }

  #show(change: Partial<View>): void {
    this.#view = { ...this.#view, ...change };
  }
}
