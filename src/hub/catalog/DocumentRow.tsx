/*
 * Draws one document as a row of the library list and gives names to its source and its
 * certification. The naming functions are shared: the dialogs, the inspector, the filter and the
 * summary use them, so a document is described in the same words everywhere.
 */
import { Trash2 } from 'lucide-react';
import type { LibraryDocument } from '../../shared/answers/library';
import { t } from '../../shared/language';
import { Button, classNames, IconButton, Tag } from '../../ui';

interface DocumentRowProps {
  document: LibraryDocument;
  isSelected: boolean;
  onSelect: () => void;
  onDelete: () => void;
}

/**
 * Both the row itself and the outline button select the document. Groups and tags go through a Set
 * because their names serve as keys: groups ['gpio'] with tags ['gpio', 'spi'] give two tags, not
 * three.
 */
export function DocumentRow({ document, isSelected, onSelect, onDelete }: DocumentRowProps) {
  const {
    doc_id,
    title,
    summary,
    groups = [],
    tags = [],
    source,
    section_count = 0,
    token_estimate = 0,
  } = document;
  return (
    <li className={classNames('document-row', isSelected && 'active')}>
      <button type="button" aria-pressed={isSelected} onClick={onSelect}>
        <strong>{title || doc_id}</strong>
        <span className="hub-note">{summary}</span>
        <span className="tag-list">
          <Tag tone="outline">{sourceName(source)}</Tag>
          <Tag tone="outline">{certificationName(document)}</Tag>
          {[...new Set([...groups, ...tags])].map((name) => (
            <Tag key={name}>{name}</Tag>
          ))}
          <span className="hub-note">
            <code>{doc_id}</code> ·{' '}
            {t('ui.doclib.stats', { sections: section_count, tokens: token_estimate })}
          </span>
        </span>
      </button>
      <Button size="small" look="plain" onClick={onSelect}>
        {t('ui.doclib.action.outline')}
      </Button>
      <IconButton size="row" label={t('ui.doclib.action.delete')} icon={<Trash2 />} onClick={onDelete} />
    </li>
  );
}

/**
 * Every value but the two named ones counts as bundled, also undefined, so an unknown source never
 * asks for a text that may not exist.
 */
export function sourceName(source: string | undefined): string {
  return source === 'downloaded' || source === 'imported'
    ? t(`ui.doclib.source.${source}`)
    : t('ui.doclib.source.bundled');
}

/**
 * The order matters: strongest first. The search runs through this list and not through the
 * badges, so badges of ['kestVerified', 'adminCertified'] yield 'adminCertified'. Each name is
 * also the end of a language key.
 */
const CERTIFICATIONS = ['vendorCertified', 'adminCertified', 'kestVerified'];

/** The strongest word that somebody has given for the document. */
const certificationOf = ({ badges = [] }: LibraryDocument) =>
  CERTIFICATIONS.find((name) => badges.includes(name));

/**
 * One known badge is enough; badges that the list above lacks don't count.
 */
export const isCertified = (document: LibraryDocument): boolean => certificationOf(document) !== undefined;

export const certificationName = (document: LibraryDocument): string =>
  t(`ui.doclib.badge.${certificationOf(document) ?? 'uncertified'}`);
