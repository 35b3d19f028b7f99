import type { Diagram } from '#contract/diagram.ts';

/** What a window reads. */
export const diagramReply = (diagram: Diagram): Record<string, unknown> => ({ generateddiagram: JSON.stringify(diagram) });
