/** What can be worked on in a map. A stage without an id is the first column, which names the sections. */
export type Place =
  | { readonly kind: 'stage'; readonly stageId: string }
  | { readonly kind: 'section'; readonly sectionId: string }
  | { readonly kind: 'cell'; readonly sectionId: string; readonly stageId: string }
  | { readonly kind: 'newsection' };

/** What an element belongs to, by the data that it was drawn with. */
export function placeOf(element: Element | null | undefined): Place | undefined {
  const data = element?.closest<HTMLElement>('[data-kind]')?.dataset;
  return data && ({ ...data } as unknown as Place);
}

export const isSamePlace = (one: Place | undefined, other: Place | undefined): boolean =>
  (['kind', 'stageId', 'sectionId'] as const).every((name) => Reflect.get(one ?? {}, name) === Reflect.get(other ?? {}, name));
