/*
 * Greets the user in a chat without messages and offers a way to begin. If no provider is ready,
 * that is a card leading to the setup; otherwise it is starter questions. The state of the search
 * for them decides whether a placeholder, a hint or the questions appear. Clicking a question
 * sends it through the chat object.
 */
import { useAtomValue } from 'jotai';
import { t } from '../../../shared/language';
import { Button, Skeleton } from '../../../ui';
import { PelmIcon } from '../../identity';
import { PelmMascotAnimated } from '../../identity/mascot/PelmMascotAnimated';
import { dynamicSamplesAtom, isProviderReadyAtom, mascotStateAtom, sampleStateAtom } from './cells';
import type { GuideChat } from './guideChat';

/** What the empty chat shows. */
export function Welcome({ chat, onOpenSetup }: { chat: GuideChat; onOpenSetup: () => void }) {
  const mascot = useAtomValue(mascotStateAtom);
  // Only a clear "not ready" brings the setup card. While the answer is unknown, the starters take
  // its place.
  const needsSetup = useAtomValue(isProviderReadyAtom) === false;
  return (
    <section className="guide-welcome" data-testid="guide-chat-hero">
      <PelmMascotAnimated state={mascot} size={60} interactive />
      <p className="guide-welcome-name">{t('guides.chat.title').toUpperCase()}</p>
      <h3>{t('guides.chat.welcomeHeading')}</h3>
      <p className="guide-welcome-intro">{t('guides.chat.intro')}</p>
      <div className="guide-welcome-offer" aria-live="polite">
        {needsSetup ? <SetupCard onOpenSetup={onOpenSetup} /> : <Starters chat={chat} />}
      </div>
    </section>
  );
}

/**
 * The caller supplies the action, so the card needs no access to the window.
 */
function SetupCard({ onOpenSetup }: { onOpenSetup: () => void }) {
  return (
    <div className="guide-welcome-setup" data-testid="guide-chat-setup-card">
      <h4>
        <PelmIcon name="pelm-alert" />
        {t('guides.chat.setupRequiredTitle')}
      </h4>
      <p>{t('guides.chat.setupRequiredDesc')}</p>
      <Button look="primary" data-testid="guide-chat-setup-wizard-btn" onClick={onOpenSetup}>
        {t('guides.chat.openSetupWizard')}
      </Button>
    </div>
  );
}

function Starters({ chat }: { chat: GuideChat }) {
  const state = useAtomValue(sampleStateAtom);
  const samples = useAtomValue(dynamicSamplesAtom);
  // Undefined until the core has told, which hides the button for suggestions but not the
  // questions.
  const isReady = useAtomValue(isProviderReadyAtom);
  // Questions from an earlier search are hidden while a new one runs.
  if (state === 'checking') {
    return (
      <div role="status" className="guide-welcome-status" data-testid="guide-chat-samples-checking">
        <h4>{t('guides.chat.checkingSamples')}</h4>
        <p>{t('guides.chat.checkingHint')}</p>
        <Skeleton lines={[90, 70, 80]} />
      </div>
    );
  }
  // The user is typing or composing, so neither questions nor the button are offered.
  if (state === 'listening') {
    return (
      <div role="status" className="guide-welcome-status" data-testid="guide-chat-samples-listening">
        <h4>{t('guides.chat.listeningTitle')}</h4>
        <p>{t('guides.chat.listeningHint')}</p>
      </div>
    );
  }
  // Reached when idle or ready. With no samples, the button for suggestions may stand alone. Each
  // question is its own key, so they have to differ.
  return (
    <>
      {samples.map((question) => (
        <Button
          key={question}
          className="guide-welcome-starter"
          icon={<PelmIcon name="pelm-wave" />}
          data-testid="guide-chat-starter"
          onClick={() => chat.send(question)}
        >
          {question}
        </Button>
      ))}
      {isReady && (
        <Button
          look="plain"
          size="small"
          icon={<PelmIcon name="pelm-thinking" />}
          tooltip={t('guides.chat.suggestSamplesHint')}
          data-testid="guide-chat-suggest-btn"
          onClick={() => chat.starters.request()}
        >
          {t('guides.chat.suggestSamples')}
        </Button>
      )}
    </>
  );
}
