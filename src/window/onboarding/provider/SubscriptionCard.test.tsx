import { Provider } from 'jotai';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import type { CodexAuthState } from '../../../shared/agents/providerStatus';
import { buildFallbackProviderStatus } from '../../browserFallback/providers';
import { providerStatusAtom } from '../../state/settings';
import { testWindow } from '../../state/testWindow';
import { ProviderSetup } from './providerSetup';
import { SubscriptionCard } from './SubscriptionCard';

const REFUSAL = 'The proxy refuses.';

test.each<[CodexAuthState['state'], boolean]>([
  ['failed', true],
  ['cancelled', false],
  ['waiting', false],
])('a sign-in that is %s says why: %s', (state, isSaid) => {
  const { window } = testWindow({});
  const setup = new ProviderSetup(window);
  const status = buildFallbackProviderStatus({});
  window.store.set(providerStatusAtom, {
    ...status,
    codexAuth: { ...status.codexAuth, state, message: REFUSAL },
  });
  const card = <SubscriptionCard setup={setup} form={window.store.get(setup.formAtom)} />;
  expect(renderToStaticMarkup(<Provider store={window.store}>{card}</Provider>).includes(REFUSAL)).toBe(
    isSaid,
  );
});
