/** The first values of a note that is placed by hand or pasted: it looks like those of the templates. */
export const noteValues = (color = '#FFE976'): object => ({
  fontSize: 16,
  textPadding: 12,
  fillColors: [color, color],
  esize: { width: 150, height: 150 },
});
