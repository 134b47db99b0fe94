import { Children, Component, type ReactNode } from 'react';
import { say } from '../../shared/language';
import { Button } from '../controls/Button';
import { Message } from './Message';
import './Part.css';

const LEAST_PAUSE_MS = 1000;
const MARK_PAUSE_MS = 4000;

interface PartProps {
  /** A small mark has no room for words. It is left out for a while instead. */
  isMark?: boolean;
  children: ReactNode;
}

interface PartState {
  hasFailed: boolean;
}

/**
 * An error that happens while its children are drawn ends there: they are replaced by a note with a button that tries
 * again, and all around them stays. Something new to draw is tried at once.
 */
export class Part extends Component<PartProps, PartState> {
  override state: PartState = { hasFailed: false };
  private failedAt = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  static getDerivedStateFromError(): PartState {
    return { hasFailed: true };
  }

  override componentDidCatch(): void {
    this.failedAt = Date.now();
    if (this.props.isMark) this.timer = setTimeout(this.tryAgain, MARK_PAUSE_MS);
  }

  override componentDidUpdate(before: PartProps): void {
    const isNew = before.children !== this.props.children;
    // A part that changes what is around it, and fails, would go round in circles.
    if (this.state.hasFailed && isNew && Date.now() - this.failedAt > LEAST_PAUSE_MS) this.tryAgain();
  }

  override componentWillUnmount(): void {
    clearTimeout(this.timer);
  }

  private readonly tryAgain = () => this.setState({ hasFailed: false });

  override render(): ReactNode {
    const { isMark, children } = this.props;
    if (!this.state.hasFailed) return children;
    if (isMark) return null;
    return (
      <div className="ui-failed-part">
        <Message
          tone="err"
          actions={
            <Button size="small" onClick={this.tryAgain}>
              {say('Try again')}
            </Button>
          }
        >
          {say('This part could not be shown.')}
        </Message>
      </div>
    );
  }
}

/** Each child is a part of its own. */
export function Parts({ children }: { children: ReactNode }) {
  return Children.map(children, (child) => <Part>{child}</Part>);
}
