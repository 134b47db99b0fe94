/*
 * Draws a folder as a chip: `formatDisplayCwd` splits it into the text to show and the full form
 * for the tooltip.
 */
import { Folder } from 'lucide-react';
import { Chip } from '../../ui';
import { formatDisplayCwd } from './displayPath';
import './places.css';

interface CwdPathProps {
  cwd: string;
  projectPath?: string;
  className?: string;
  testId?: string;
}

/** The folder in which a session works. */
export function CwdPath({ cwd, projectPath, className, testId }: CwdPathProps) {
  const { prefix, leaf, full } = formatDisplayCwd(cwd, projectPath);
  // The prefix "src/" becomes "src" and a styled slash. A prefix of "/" alone stays plain text.
  const hasSeparator = prefix.length > 1 && prefix.endsWith('/');
  return (
    <Chip icon={<Folder aria-hidden="true" />} className={className} data-testid={testId} tooltip={full}>
      <span>
        {hasSeparator ? prefix.slice(0, -1) : prefix}
        {hasSeparator && <span className="place-separator">/</span>}
        {leaf}
      </span>
    </Chip>
  );
}
