/**
 * Gives map styles and types their labels, and tells which styles are dark.
 */
export const mapStyles = { white: 'White', light: 'Light', grayscale: 'Grayscale', dark: 'Dark', black: 'Black' } as const;
export const mapTypes = { flat: 'Flat map', globe: 'Globe' } as const;

export const isDarkMap = (mapStyle: string): boolean => mapStyle === 'dark' || mapStyle === 'black';
