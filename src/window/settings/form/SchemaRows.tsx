/*
 * Draws the settings of a schema tree by recursion: a group gets a heading and calls SchemaRows
 * again for its own children, and a setting without children becomes a row with its control. The
 * search narrows each level on the way down. A row reads the settings atom by itself, while the
 * services travel down unchanged to the controls and to the reset button.
 */
import { useAtomValue } from 'jotai';
import { RotateCcw } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import { say } from '../../../shared/language';
import { settingAt } from '../../../shared/settings/keyPaths';
import type { JsonValue } from '../../../shared/settings/records';
import { Button, classNames, Tag } from '../../../ui';
import { settingsAtom } from '../../state/settings';
import type { SettingsServices } from '../controls/controlProps';
import { JsonTypeControl } from '../controls/JsonTypeControl';
import { TierHeader } from '../models/TierHeader';
import {
  childrenOf,
  defaultOf,
  formatJsonTypeBadge,
  isModified,
  matchesSearch,
  type SchemaNode,
} from './schemaTree';

interface NodeProps {
  node: SchemaNode;
  services: SettingsServices;
}

/** What a group holds, as far as it matches the search. */
export function SchemaRows({ node, query, services }: NodeProps & { query: string }) {
  // Filtering before drawing keeps out the heading of a group in which no setting matches. An
  // empty query keeps every child that has at least one setting in it.
  return childrenOf(node)
    .filter((child) => matchesSearch(child, query))
    .map((child) => {
      const { properties, description, tierKey } = child.schema;
      const key = child.path.join('.');
      // Having no properties is what makes a child a single setting. The node is built anew on
      // every draw while its schema object stays, which is why the memo compares schemas only. New
      // services alone therefore don't redraw a row that is already there.
      if (!properties) return <SteadyRow key={key} node={child} services={services} />;
      return (
        <section key={key}>
          <header className="settings-group">
            <NameLine node={child} />
            <p className="settings-description">{description}</p>
            {tierKey && <TierHeader tier={tierKey} {...services} />}
          </header>
          <SchemaRows node={child} query={query} services={services} />
        </section>
      );
    });
}

/** A key of the search draws only the rows that it brings back. */
const SteadyRow = memo(SettingRow, (last, next) => last.node.schema === next.node.schema);

function SettingRow({ node, services }: NodeProps) {
  // This subscription redraws the row when a value changes, even though the memo holds back
  // redraws that come from the parent.
  const settings = useAtomValue(settingsAtom);
  const dotPath = node.path.join('.');
  // Empty only if the setting has no default, which hides the default line below. A default that
  // is an empty text still shows, as a pair of quotes. Without a default the row is never modified
  // either, so the reset tooltip has a value to name whenever it appears.
  const standard = shownValue(defaultOf(node));
  const modified = isModified(node, settings);
  return (
    <div className={classNames('settings-row', modified && 'modified')} data-setting={dotPath}>
      <div className="settings-row-text">
        <NameLine node={node}>
          {modified && (
            <Button
              look="plain"
              size="small"
              className="settings-reset"
              icon={<RotateCcw />}
              tooltip={say('Reset {p0} to default ({p1})', { p0: dotPath, p1: standard })}
              onClick={() => services.models.handleResetPath(node.path)}
            >
              {say(' Reset')}
            </Button>
          )}
        </NameLine>
        <p className="settings-description">{node.schema.description}</p>
        {node.schema.hasNoEffect && (
          <p className="settings-note">{say('Has no effect yet: Pelm only keeps the value.')}</p>
        )}
        {standard && (
          <p className="settings-note">
            {say('default: ')}
            <code>{standard}</code>
          </p>
        )}
      </div>
      <div className="settings-control">
        <JsonTypeControl {...node} {...services} value={settingAt(settings, ...node.path)} />
      </div>
    </div>
  );
}

/** As it stands in the file, but for a text with quotes of its own: that is easier to read as it is. */
function shownValue(value: JsonValue | undefined): string {
  // JSON.stringify would return undefined here instead of a text. For other values it gives the
  // file's notation: the text dark gets quotes around it and the number 14 stays 14, while a text
  // like say "hi" is returned as it is, without backslashes.
  if (value === undefined) return '';
  return typeof value === 'string' && value.includes('"') ? value : JSON.stringify(value);
}

/**
 * Shared by groups and single settings; the children are the place for the reset button, which
 * only a modified setting passes in.
 */
function NameLine({ node, children }: { node: SchemaNode; children?: ReactNode }) {
  return (
    <div className="settings-name">
      <strong>{node.schema.title}</strong>
      <code>{node.path.join('.')}</code>
      <Tag>{formatJsonTypeBadge(node.schema)}</Tag>
      {children}
    </div>
  );
}
