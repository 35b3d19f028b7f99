export const outsideTools = ['figma', 'notion', 'zeplin'] as const;
export type OutsideTool = (typeof outsideTools)[number];

/** Something that an outside tool lists. */
export interface OutsideItem {
  id: string;
  name: string;
  picture?: string;
  /** What the imported item keeps of it, as JSON text. A mere group has none, and cannot be imported. */
  options?: string;
  children?: OutsideItem[];
}

export interface OutsideListing {
  isTokenValid: boolean;
  items: OutsideItem[];
  /** The tool has more than is asked of it at once. */
  isCut?: boolean;
  /** What only the tool knows that a listing can be narrowed to: names by their ids. */
  sources?: Record<string, string>;
}

/** The id that its tool knows an imported item by. */
export function outsideIdOf(tool: string, options: string): unknown {
  try {
    return JSON.parse(options)[tool === 'figma' ? 'key' : 'id'];
  } catch {
    return undefined;
  }
}
