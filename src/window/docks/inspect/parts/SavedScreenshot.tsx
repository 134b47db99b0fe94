import { Camera } from 'lucide-react';
import { say } from '../../../../shared/language';
import { Tag } from '../../../../ui';

/** Where the last hand-off has stored its picture. The path keeps its last part; the tooltip has all of it. */
export function SavedScreenshot({ path }: { path: string }) {
  if (!path) return null;
  return (
    <Tag
      icon={<Camera />}
      className="inspect-saved"
      tooltip={say('Saved live screenshot to {p0}', { p0: path })}
    >
      <span dir="rtl">
        <bdi>{path}</bdi>
      </span>
    </Tag>
  );
}
