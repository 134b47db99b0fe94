/*
 * Puts the whole chat together: header, toolbar, topic, messages, composer and memory. It owns the
 * one chat object, which the buttons and the composer call, while most of what is shown comes from
 * atoms. Closing hides the panel but leaves this component mounted, so the chat object lives on.
 * Opening the setup and the tours goes to other parts of the window.
 */
import { useAtomValue } from 'jotai';
import { Plus, X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { t } from '../../../shared/language';
import { Button, IconButton, Parts } from '../../../ui';
import { PelmIcon } from '../../identity';
import { PelmMascotAnimated } from '../../identity/mascot/PelmMascotAnimated';
import { openSetup } from '../../onboarding/startup';
import type { WindowContext } from '../../state/context';
import { guideSeedAtom, isGuideChatShownAtom, openGuideTours } from '../layers';
import { Composer } from './Composer';
import { isEmptyAtom, isProviderReadyAtom, mascotStateAtom, memoryCountsAtom } from './cells';
import { Docked } from './Docked';
import { Elapsed, Feed } from './Feed';
import './GuideChatPanel.css';
import { GuideChat } from './guideChat';
import { Welcome } from './Welcome';

/** The conversation with the guide. While it is closed it draws nothing. */
export function GuideChatPanel({ window }: { window: WindowContext }) {
  // Made in the initializer, so renders after the first keep the same object.
  const [chat] = useState(() => new GuideChat(window));
  // Runs while the chat is hidden too, as it stands before the early return. What start returns
  // serves as the cleanup.
  useEffect(() => chat.start(), [chat]);
  const isShown = useAtomValue(isGuideChatShownAtom);
  const isEmpty = useAtomValue(isEmptyAtom);
  const field = useRef<HTMLTextAreaElement>(null);
  // Must stay below the hooks, whose order may not change between renders. It takes the composer
  // away, which then gives the focus back.
  if (!isShown) return null;

  const handleEditInComposer = (text: string) => {
    chat.type(text);
    // The text reaches the field with the next render. Waiting a frame lets the caret go behind
    // its last character, so at 12 for a text of 12.
    requestAnimationFrame(() => {
      field.current?.focus();
      field.current?.setSelectionRange(text.length, text.length);
    });
  };
  return (
    <Docked>
      <Header />
      <Toolbar
        onOpenTours={() => openGuideTours(window.store)}
        onNewChat={() => chat.newChat()}
        onClose={() => chat.close()}
      />
      <Parts>
        <Topic />
        {!isEmpty && <SetupBanner onOpenSetup={() => openSetup(window)} />}
        <Feed onStepDone={(componentId) => chat.sendStep(componentId)} onEdit={handleEditInComposer}>
          {isEmpty && <Welcome chat={chat} onOpenSetup={() => openSetup(window)} />}
        </Feed>
        <Composer chat={chat} field={field} />
        <Memory onClear={() => chat.clearMemory()} />
      </Parts>
    </Docked>
  );
}

function Header() {
  // Also "thinking" while starter questions are looked for in an empty chat. The clock beside it
  // runs only for a question.
  const state = useAtomValue(mascotStateAtom);
  return (
    <header className="guide-chat-header" data-running={state === 'thinking'}>
      <PelmMascotAnimated state={state} size={26} interactive secretChance={0.08} />
      <h2>{t('guides.chat.title')}</h2>
      <Elapsed />
    </header>
  );
}

/**
 * Has no state of its own; the panel decides what each button does.
 */
function Toolbar(props: { onOpenTours: () => void; onNewChat: () => void; onClose: () => void }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: buttons, not fields of a form
    <div
      role="group"
      aria-label={t('guides.chat.toolbarLabel')}
      className="guide-chat-toolbar"
      data-testid="guide-chat-toolbar"
    >
      <Button
        look="plain"
        size="small"
        icon={<PelmIcon name="doc-library" />}
        tooltip={t('guides.section.toursToggle')}
        data-testid="guide-open-tours-btn"
        onClick={props.onOpenTours}
      >
        {t('guides.actions.openTours')}
      </Button>
      <Button
        look="plain"
        size="small"
        icon={<Plus />}
        data-testid="guide-chat-new"
        onClick={props.onNewChat}
      >
        {t('guides.chat.newChat')}
      </Button>
      <IconButton
        label={t('guides.chat.close')}
        icon={<X />}
        data-testid="guide-chat-close"
        onClick={props.onClose}
      />
    </div>
  );
}

function Topic() {
  const { panelId, tourId } = useAtomValue(guideSeedAtom) ?? {};
  // A panel comes before a tour when the seed names both, and the text below is chosen by the same
  // rule. With neither there is no topic line.
  const id = panelId || tourId;
  if (!id) return null;
  return (
    <p className="guide-chat-topic" data-testid="guide-chat-context">
      <PelmIcon name="pelm-thinking" size={14} />
      {t(panelId ? 'guides.chat.contextPanel' : 'guides.chat.contextTour', { id })}
    </p>
  );
}

function SetupBanner({ onOpenSetup }: { onOpenSetup: () => void }) {
  // Compared with false, because undefined means that the core has not told yet, and the banner
  // must not show up before that. The panel leaves it out of an empty chat, where the welcome has
  // a setup card.
  if (useAtomValue(isProviderReadyAtom) !== false) return null;
  return (
    <div role="status" className="guide-chat-banner">
      <PelmIcon name="pelm-alert" size={14} />
      <span>{t('guides.checklist.stepModel')}</span>
      <Button size="small" onClick={onOpenSetup}>
        {t('guides.assistant.configureModel')}
      </Button>
    </div>
  );
}

/**
 * Shows how much the guide remembers and lets the user clear it, apart from starting a new chat.
 */
function Memory({ onClear }: { onClear: () => void }) {
  const counts = useAtomValue(memoryCountsAtom);
  return (
    <footer className="guide-chat-footer">
      <span data-testid="guide-chat-memory">{t('guides.chat.memoryCounts', counts)}</span>
      <Button look="plain" size="small" data-testid="guide-chat-clear-memory" onClick={onClear}>
        {t('guides.chat.clearMemory')}
      </Button>
    </footer>
  );
}
