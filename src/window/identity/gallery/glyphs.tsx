/*
 * Renders a page for looking over the product glyphs and the application icon at several sizes.
 * The glyph list is read from the path table, so a new glyph shows up by itself.
 */
import { createRoot } from 'react-dom/client';
import '../../../ui';
import { PelmAppIcon, PelmIcon, type PelmIconName } from '..';
import { PELM_ICON_PATHS } from '../glyphs/paths';

/**
 * "base" carries no prefix and reaches the base palette through the fallback for unmatched names.
 */
const VARIANTS = ['base', 'pelm-arm', 'pelm-desktop', 'pelm-board-creator', 'pelm-server'];

// The sizes touch each drawing: icons of 16 use tier '16', 22 and 32 use '32', 42 and 96 use
// 'full'.
createRoot(document.getElementById('root') as HTMLElement).render(
  <main style={{ display: 'flex', flexWrap: 'wrap', gap: 16, padding: 16 }}>
    {(Object.keys(PELM_ICON_PATHS) as PelmIconName[]).map((name) => (
      <figure key={name} style={{ width: 150, font: 'var(--type-note)' }}>
        <PelmIcon name={name} size={15} /> <PelmIcon name={name} size={24} />{' '}
        <PelmIcon name={name} size={64} />
        <figcaption>{name}</figcaption>
      </figure>
    ))}
    {VARIANTS.map((variant) => (
      <div key={variant} style={{ display: 'flex', gap: 8 }}>
        {[16, 22, 32, 42, 96].map((size) => (
          <PelmAppIcon key={size} variant={variant} size={size} />
        ))}
      </div>
    ))}
  </main>,
);
