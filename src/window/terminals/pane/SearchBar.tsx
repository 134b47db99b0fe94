/*
 * Passes typing and keys in the search field on to the pane, which holds the query and does the
 * finding.
 */
import { X } from 'lucide-react';
import { say } from '../../../shared/language';
import { IconButton, SearchField } from '../../../ui';
import './SearchBar.css';

interface SearchBarProps {
  query: string;
  onChange: (query: string) => void;
  onFind: (query: string) => void;
  onClose: () => void;
}

/** Finds text in the terminal below, from match to match. */
export function SearchBar({ query, onChange, onFind, onClose }: SearchBarProps) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps presses from the pane
    <div className="pane-search" onMouseDown={(event) => event.stopPropagation()}>
      <SearchField
        autoFocus
        clearable={false}
        placeholder={say('Find in terminal output...')}
        value={query}
        onChange={(text) => {
          // The new text is handed to both, since query keeps the old value until the next
          // drawing.
          onChange(text);
          onFind(text);
        }}
        onKeyDown={(event) => {
          // While an input method composes, Enter and Escape belong to it. Otherwise Enter
          // searches for the same query again, which moves to the next match.
          if (event.nativeEvent.isComposing) return;
          if (event.key === 'Enter') onFind(query);
          if (event.key === 'Escape') onClose();
        }}
      />
      <IconButton label={say('Close')} icon={<X />} onClick={onClose} />
    </div>
  );
}
