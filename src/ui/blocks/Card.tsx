import type { HTMLAttributes } from 'react';
import './Card.css';
import { classNames } from '../classNames';

interface CardProps extends HTMLAttributes<HTMLElement> {
  /** The one that is worked on now. */
  active?: boolean;
}

/** A white sheet. Its parts are `CardPart`s, divided by lines. */
export function Card({ active, className, ...rest }: CardProps) {
  return <article {...rest} className={classNames('ui-card', active && 'active', className)} />;
}

export function CardPart({ className, ...rest }: HTMLAttributes<HTMLDivElement>) {
  return <div {...rest} className={classNames('ui-card-part', className)} />;
}
