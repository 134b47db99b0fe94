/** What the routes of the document library answer, as far as the page shows it. */
export interface LibraryAnswers {
  'GET /api/doc-library/resources': DocumentList;
  'POST /api/doc-library/recommendations': DocumentList;
  /**
   * The pattern stands for every path of this shape, so `GET
   * /api/doc-library/resources/abc/outline` is typed without being listed. `outline` is a mere
   * label for the key.
   */
  [outline: `GET /api/doc-library/resources/${string}/outline`]: DocumentOutline;
  [content: `GET /api/doc-library/resources/${string}/content`]: {
    content: string;
    /**
     * Null is a regular answer here, so test it before using it as a cursor.
     */
    next_cursor: string | null;
  };
  'POST /api/doc-library/verify': Verification;
  'POST /api/doc-library/import': ImportedDocument;
  'POST /api/doc-library/delete': object;
  'POST /api/doc-library/seed': { seeded?: unknown[]; skipped?: unknown[] };
}

export interface DocumentList {
  items: LibraryDocument[];
}

/**
 * Only `doc_id` is sure to be there; whoever shows a document needs a fallback for each other
 * member.
 */
export interface LibraryDocument {
  doc_id: string;
  title?: string;
  summary?: string;
  badges?: string[];
  groups?: string[];
  tags?: string[];
  version?: string;
  source?: string;
  section_count?: number;
  token_estimate?: number;
  when_to_use?: string;
  /**
   * The same hint can also stand directly on the document, and either place may be empty.
   */
  guide?: { when_to_use?: string };
}

export interface DocumentOutline {
  sections: { section_id: string; title: string; level: number }[];
}

export interface ImportedDocument {
  doc_id?: string;
  version?: string;
}

/** What an import would do, checked without writing anything. */
export interface Verification extends ImportedDocument {
  /**
   * The items are untyped and have to be narrowed before their text can be shown.
   */
  errors?: unknown[];
  warnings?: unknown[];
  existing?: { version?: string; source?: string } | null;
}
