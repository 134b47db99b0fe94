// biome-ignore-all lint/suspicious/noArrayIndexKey: blocks, lines and their pieces have only their place
import { Fragment, memo } from 'react';
import { type Block, parseBlocks } from './blocks';
import './GuideMarkdownText.css';

/** A model's answer. Whatever it holds is shown as text. */
export const GuideMarkdownText = memo(function GuideMarkdownText({ text }: { text: string }) {
  return (
    <div className="markdown">
      {parseBlocks(text).map((block, place) => (
        <Fragment key={place}>{renderBlock(block)}</Fragment>
      ))}
    </div>
  );
});

/** What a person wrote: line by line as typed, with the inline marks only. */
export function MarkedLines({ text }: { text: string }) {
  return <div className="markdown">{renderBlock({ kind: 'p', lines: text.split(/\r?\n/) })}</div>;
}

function renderBlock(block: Block) {
  switch (block.kind) {
    case 'code':
      return <pre>{block.text}</pre>;
    case 'ul':
      return <ul>{renderItems(block.items)}</ul>;
    case 'ol':
      return <ol start={block.start}>{renderItems(block.items)}</ol>;
    case 'p':
      return (
        <p>
          {block.lines.map((line, place) => (
            <Fragment key={place}>
              {place > 0 && <br />}
              {renderInlineMarkdown(line)}
            </Fragment>
          ))}
        </p>
      );
  }
}

const renderItems = (items: string[]) =>
  items.map((item, place) => <li key={place}>{renderInlineMarkdown(item)}</li>);

const MARK = /(`[^`]+`|\*\*[^*]+\*\*)/;

function renderInlineMarkdown(line: string) {
  return line.split(MARK).map((piece, place) => {
    if (place % 2 === 0) return piece;
    return piece.startsWith('`') ? (
      <code key={place}>{piece.slice(1, -1)}</code>
    ) : (
      <b key={place}>{piece.slice(2, -2)}</b>
    );
  });
}
