import { clamp } from '#contract/clamp.ts';
import { alignedText, border, corners, evenBorder, fill, shadow, textPadding, tones } from '../base/kind.ts';

/** The look of controls that resemble a field: white, with round corners. */
export const fieldPaper = () => ({ ...fill(), ...shadow() });

/** The border of a field, the same on all sides. */
export const fieldBorder = () => ({ ...border({ borderColor: tones.line }), ...corners() });

/** A quiet border of which each side can be another. */
export const fieldSides = () => evenBorder(tones.line, 6);

/** The text of a field. */
export const entry = (value: string, fontColor = tones.ink) => ({ ...alignedText({ text: value, fontColor }), ...textPadding() });

export const sized = (width: number, height: number) => ({ esize: { width, height } });

/** Stored numbers come from anywhere; a drawing takes the nearest that it can show. */
export const within = (value: number, least: number, most = Infinity): number => clamp(value || 0, least, most);

/** The options of a slider from 0 to 100. */
export const percent = { max: 100, step: 1, toText: (value: number) => `${value}%` };
