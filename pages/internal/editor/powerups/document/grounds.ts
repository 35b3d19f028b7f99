/** What lies behind the words of a document, by its stored id. */
export const grounds = {
  none: 'Plain',
  lines: 'Lines',
  grid: 'Grid',
  dots: 'Dots',
  margin: 'Margin',
  accent: 'Accent bar',
} as const;
