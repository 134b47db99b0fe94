/*
 * Renders the application icon as an inline SVG. The pixel size picks one of three drawings and
 * the name picks the colours; the markup is then built as a string and set as the inner HTML. One
 * component takes any name, and a thin wrapper feeds it a persona.
 */
import { useId, useMemo } from 'react';
import type { WorkbenchPersona } from '../../../shared/persona';
import { drawAppIcon, VIEW_BOXES } from './drawing';
import { resolveCanonicalVariant, resolvePelmAppOpticalTier } from './variants';

interface PelmAppIconProps {
  /** A persona or the id of a product glyph. */
  variant: string;
  size?: number;
  className?: string;
}

/** The application's icon, drawn for the size at which it shows. */
export function PelmAppIcon({ variant, size = 26, className }: PelmAppIconProps) {
  // The ids end up in url(#...) references, so characters of React's id that could upset these,
  // such as colons, become underscores.
  const key = useId().replace(/[^\w-]/g, '_');
  const tier = resolvePelmAppOpticalTier(size);
  // Kept until key, tier or name changes: going from size 22 to 32 stays in tier '32' and reuses
  // the markup.
  const drawing = useMemo(() => {
    const ids = {
      bg: `pelm-bg-${key}`,
      led: `pelm-led-${key}`,
      front: `pelm-front-${key}`,
      side: `pelm-side-${key}`,
    };
    return { __html: drawAppIcon(resolveCanonicalVariant(variant), tier, ids) };
  }, [key, tier, variant]);
  return (
    <svg
      width={size}
      height={size}
      viewBox={VIEW_BOXES[tier]}
      className={className}
      style={{ display: 'block', flexShrink: 0 }}
      aria-hidden="true"
      data-persona-icon={variant}
      data-pelm-mascot="true"
      data-optical-size={tier}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: markup of this folder's own drawings
      dangerouslySetInnerHTML={drawing}
    />
  );
}

export function PersonaAppIcon(props: { persona: WorkbenchPersona; size?: number; className?: string }) {
  const { persona, ...rest } = props;
  return <PelmAppIcon variant={persona} {...rest} />;
}
