import type { DesignPage } from '#contract/powerups/design.ts';
import { sceneDur } from '#contract/powerups/video.ts';
import { textsOn } from '../design/texts-on.ts';

/** A scene in words: its number and length, what stands there, and what the narrator says. */
export function sceneInWords(scene: DesignPage, index: number): readonly string[] {
  const narrator = scene.vo?.text ? `Narrator: ${scene.vo.text}` : '';
  return [`Scene ${index + 1}, ${sceneDur(scene)} s`, ...textsOn(scene), narrator].filter(Boolean);
}
