const ratios = { '16:9': 16 / 9, '4:3': 4 / 3, '21:9': 21 / 9, '1:1': 1, '9:16': 9 / 16, '3:4': 3 / 4 };

export type AspectRatio = keyof typeof ratios | 'custom';
export const aspectRatios = [...(Object.keys(ratios) as (keyof typeof ratios)[]), 'custom'] as const;

/** The usual proportions that a size is near to. */
export function detectAspectRatio(width: number, height: number): AspectRatio {
  if (!width || !height) return 'custom';
  return aspectRatios.find((name) => name !== 'custom' && Math.abs(width / height - ratios[name]) <= 0.05) ?? 'custom';
}

/** The height that gives a box of this width those proportions. */
export const heightFor = (width: number, ratio: AspectRatio): number | undefined =>
  ratio === 'custom' ? undefined : Math.round(width / ratios[ratio]);
