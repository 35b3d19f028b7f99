import { plainWords } from '#common/utils/plain-words.ts';
import type { PrototypeRecord } from '#contract/powerups/prototype.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';

/** A frame whose content can become a screen. */
interface Source extends QZ_Component {
  getPrototypeSource(): object | null | undefined;
}

/** Any other that can tell what lies in it. */
interface Designed {
  getModifyDesignData?(): unknown;
  readonly designWidth?: number;
  readonly designHeight?: number;
}

const isSource = (component: QZ_Component): component is Source => typeof Reflect.get(component, 'getPrototypeSource') === 'function';

const titleOf = (frame: QZ_Component, index: number): string => {
  const { text = '', getFrameTitle } = frame as { text?: string; getFrameTitle?(): string };
  return plainWords(getFrameTitle?.call(frame) ?? text) || `Screen ${index + 1}`;
};

/** The frames of a page that a prototype can be made from. */
export const listWireframeFrames = (page: QZ_Page | null | undefined): { cid: string; title: string }[] =>
  (page?.childComponents.data ?? []).filter(isSource).map((frame, index) => ({ cid: frame.cid, title: titleOf(frame, index) }));

/** What stands in the chosen frames, in their order. One that is gone, empty or broken is left out. */
export function gatherFrames(page: QZ_Page | null | undefined, { frameRefs = [] }: PrototypeRecord): Fields[] {
  return frameRefs.flatMap((cid, index): Fields[] => {
    try {
      const frame = page?.getComponentByCID(cid);
      const source = frame && sourceOf(frame, index);
      return source ? [source] : [];
    } catch (error) {
      console.warn(error);
      return [];
    }
  });
}

type Fields = Readonly<Record<string, unknown>>;

function sourceOf(frame: QZ_Component, index: number): Fields | undefined {
  const title = titleOf(frame, index);
  if (isSource(frame)) {
    const source = frame.getPrototypeSource() as Fields | null | undefined;
    return source ? { ...source, id: frame.cid, title: source.title || title } : undefined;
  }
  const { designWidth = 0, designHeight = 0 } = frame as Designed;
  const [width, height] = [Math.trunc(frame.width) || designWidth, Math.trunc(frame.height) || designHeight];
  return { id: frame.cid, title, design: (frame as Designed).getModifyDesignData?.() ?? null, width, height };
}
