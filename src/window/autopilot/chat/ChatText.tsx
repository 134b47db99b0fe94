// biome-ignore-all lint/suspicious/noArrayIndexKey: lines and their pieces have only their place

const MARK = /(`[^`]+`|\*\*[^*]+\*\*)/;

/** A paragraph for each line, with `code` and **bold** as the only marks. */
export function ChatText({ text }: { text: string }) {
  return (
    <div className="chat-text">
      {text.split(/\r?\n/).map((line, place) => (
        <p key={place}>{renderInlineMarkdown(line)}</p>
      ))}
    </div>
  );
}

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
