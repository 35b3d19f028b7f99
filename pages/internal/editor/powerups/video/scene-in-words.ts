import type { DesignPage } from '#contract/powerups/design.ts';
import { sceneDur } from '#contract/powerups/video.ts';
import { plainText } from '../design/drawing/text/runs.ts';

/** Its number and length, what stands there, and what the narrator says. */
export function sceneInWords(scene: DesignPage, index: number): readonly string[] {
  const texts = scene.els.flatMap((element) => (element.type === 'text' ? plainText(element.text).replace(/\s+/g, ' ').trim() : []));
  const narrator = scene.vo?.text ? `Narrator: ${scene.vo.text}` : '';
  return [`Scene ${index + 1}, ${sceneDur(scene)} s`, ...texts, narrator].filter(Boolean);
}
