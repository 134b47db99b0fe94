import { useAtom } from 'jotai';
import { useEffect } from 'react';
import { Message } from '../../../ui';
import { noticeAtom } from '../../state/notice';

const NOTICE_MS = 12_000;

/** Says at the foot of the stage that something did not happen as asked. */
export function StageNotice() {
  const [notice, setNotice] = useAtom(noticeAtom);
  useEffect(() => {
    if (!notice) return;
    const timer = setTimeout(() => setNotice(null), NOTICE_MS);
    return () => clearTimeout(timer);
  }, [notice, setNotice]);
  if (!notice) return null;
  return (
    <Message tone="ask" className="stage-notice" onDismiss={() => setNotice(null)}>
      {notice.text}
    </Message>
  );
}
