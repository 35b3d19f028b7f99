/** The elements of this name within another, whatever prefix they have. */
export const all = (element: Element, name: string): Element[] => [...element.getElementsByTagNameNS('*', name)];

/** Programs write what is so as 1 or as true. */
export const isOn = (value: string | null | undefined): boolean => value === '1' || value === 'true';
