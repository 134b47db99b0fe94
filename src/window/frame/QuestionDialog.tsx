/*
 * Puts a `Question` in a dialog whose primary button closes it and runs `onAgree`, while Cancel
 * only calls `onClose`.
 */
import { say } from '../../shared/language';
import { Button, Dialog } from '../../ui';
import type { Question } from '../state/question';

/** Asks before something is done; whatever else closes it declines. */
export function QuestionDialog({ question, onClose }: { question: Question; onClose: () => void }) {
  return (
    <Dialog
      title={question.title}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{say('Cancel')}</Button>
          <Button
            look="primary"
            data-autofocus
            onClick={() => {
              // The close comes first, so that whatever `onAgree` opens in turn is not undone by a
              // later `onClose`.
              onClose();
              question.onAgree();
            }}
          >
            {question.agree}
          </Button>
        </>
      }
    >
      {question.text}
    </Dialog>
  );
}
