interface Item {
  readonly id: string;
}

/**
 * The links that were loose already when a window opened the document: nobody can bring them back any more. They are no part of the
 * picture, and go with the next change.
 */
export class StrayLinks {
  private ids: ReadonlySet<string> | undefined;

  note(loose: readonly Item[]): void {
    this.ids ??= new Set(loose.map(({ id }) => id));
  }

  without<Each extends Item>(links: readonly Each[], loose: readonly Item[]): Each[] {
    const gone = new Set(loose.flatMap(({ id }) => (this.ids?.has(id) ? [id] : [])));
    return links.filter(({ id }) => !gone.has(id));
  }
}
