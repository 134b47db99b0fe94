import { type HTMLAttributes, type ReactNode, useRef } from 'react';
import { useFocusBack } from '../../../frame/focus';
import { useRestOfMoved } from '../../../frame/useJustMoved';

/** Rows of programs. Their buttons rest when they have come to lie in others' places. */
export function ProgramList({ children }: { children: ReactNode }) {
  const list = useRef<HTMLUListElement>(null);
  useFocusBack(useRestOfMoved(list));
  return <ul ref={list}>{children}</ul>;
}

interface ProgramRowProps extends HTMLAttributes<HTMLLIElement> {
  name: string;
  /** Tags after the name; they drop out from the right when there is no room. */
  marks?: ReactNode;
  state?: ReactNode;
  /** Where it lies, and how large it is. */
  facts: ReactNode;
  /** Its buttons. */
  children: ReactNode;
}

/** A target or a program on the board: name and state on the first line, path and actions on the second. */
export function ProgramRow({ name, marks, state, facts, children, ...rest }: ProgramRowProps) {
  return (
    <li {...rest} className="board-program">
      <div className="board-program-title">
        <div className="board-program-name">
          <b>{name}</b>
          {marks}
        </div>
        <span className="dock-state">{state}</span>
      </div>
      <div className="board-program-more">
        <code>{facts}</code>
        <div className="board-program-actions">{children}</div>
      </div>
    </li>
  );
}
