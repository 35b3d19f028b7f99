/** What a component of a board holds, as it was saved, as far as automations ask for it. */
export interface StoredDocument {
  readonly title?: unknown;
  readonly settings?: { readonly boardTitle?: unknown };
  readonly columns?: unknown;
  /** The fields of a table. */
  readonly cols?: unknown;
}

/** The lists of a Kanban board. */
export const listsIn = ({ columns }: StoredDocument): string[] => titlesOf(columns, 'title');

export const titlesOf = (list: unknown, name: string): string[] =>
  (Array.isArray(list) ? list : []).map((each) => String(Object(each)[name] ?? '').trim()).filter(Boolean);
