import { Bot } from 'lucide-react';
import { useState } from 'react';
import { t } from '../../../shared/language';
import { Button, Message } from '../../../ui';
import { useHub } from '../page/HubPage';

/** Leaves it to an agent to find out what a project is. Agents run in the window around this page. */
export function AskAgent({ projectId }: { projectId: string }) {
  const { window } = useHub();
  const [isRefused, setRefused] = useState(false);
  const askAgentForStack = () => {
    if (window.isFramed) window.tell({ type: 'torvane:identify-stack', projectId });
    else setRefused(true);
  };
  return (
    <div>
      <Button id="btnIdentifyStack" icon={<Bot />} onClick={askAgentForStack}>
        {t('ui.95c0c070b454')}
      </Button>
      {isRefused && <Message tone="run">{t('ui.4e96c5299609')}</Message>}
    </div>
  );
}
