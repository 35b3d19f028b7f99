import { joinOps, type Op } from '#contract/powerups/rich-text.ts';
import { withoutSigns } from '../writing/SharedText.ts';

/** The source in which several people write: the stored operations as one JSON text. */
export const writeSource = (ops: readonly Op[]): string => JSON.stringify(ops);
export const readDocumentSource = (source: string): Op[] => JSON.parse(source || '[]');

/** The source without the signs of a caret, which may have stood alone. */
export const cleanSource = (source: string): string => writeSource(joinOps(readDocumentSource(withoutSigns(source))));
