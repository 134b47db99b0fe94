import { PELM_ICON_PATHS, PELM_ICON_PATHS_16, type PelmIconName } from './paths';

/** The largest size that is drawn from the 16-unit grid. */
export const PELM_ICON_MICRO_MAX_SIZE = 20;

interface PelmIconProps {
  name: PelmIconName;
  size?: number;
  /** In units of the grid. */
  strokeWidth?: number;
  className?: string;
  title?: string;
}

/** One of the product's own glyphs, in the colour of the text around it. */
export function PelmIcon({ name, size = 16, strokeWidth = 1.5, className, title }: PelmIconProps) {
  const isMicro = size <= PELM_ICON_MICRO_MAX_SIZE;
  const paths: Record<string, string | undefined> = isMicro ? PELM_ICON_PATHS_16 : PELM_ICON_PATHS;
  const drawing = (Object.hasOwn(paths, name) && paths[name]) || '';
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: without a title it is decoration
    <svg
      width={size}
      height={size}
      viewBox={isMicro ? '0 0 16 16' : '0 0 24 24'}
      fill="none"
      stroke="currentColor"
      strokeWidth={strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      className={className}
      style={{ display: 'inline-block', flexShrink: 0 }}
      role={title ? 'img' : undefined}
      aria-hidden={title ? undefined : 'true'}
      data-pelm-icon={name}
      data-optical-size={isMicro ? '16' : '24'}
    >
      {title && <title>{title}</title>}
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: markup of this folder's own drawings */}
      <g dangerouslySetInnerHTML={{ __html: drawing }} />
    </svg>
  );
}
