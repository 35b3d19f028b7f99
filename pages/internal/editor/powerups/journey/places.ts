/** What can be worked on in a map. A stage without an id is the first column, which names the sections. */
export type JourneyPlace =
  | { readonly kind: 'stage'; readonly stageId: string }
  | { readonly kind: 'section'; readonly sectionId: string }
  | { readonly kind: 'cell'; readonly sectionId: string; readonly stageId: string }
  | { readonly kind: 'newsection' };

/** What an element belongs to, by the data that it was drawn with. */
export function journeyPlaceOf(element: Element | null | undefined): JourneyPlace | undefined {
  const data = element?.closest<HTMLElement>('[data-kind]')?.dataset;
  return data && ({ ...data } as unknown as JourneyPlace);
}

export const isSamePlace = (one: JourneyPlace | undefined, other: JourneyPlace | undefined): boolean =>
  (['kind', 'stageId', 'sectionId'] as const).every((name) => Reflect.get(one ?? {}, name) === Reflect.get(other ?? {}, name));
