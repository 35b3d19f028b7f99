import type { DesignDocument } from '#contract/powerups/design.ts';

/** A video as agents read it, and send it back: each scene with what the narrator says. Empty without a scene. */
export function aiForm({ pages, video = { fps: 30 } }: DesignDocument, title: string): string {
  const [first] = pages;
  if (!first) return '';
  const scenes = pages.map(({ vo, ...scene }) => {
    const isRead = vo?.src !== undefined && vo.said === vo.text;
    return { ...scene, ...(vo?.text && { say: vo.text }), ...(isRead && { voiced: true }) };
  });
  const { music, voice } = video;
  const sound = (music || voice) && { music: music !== undefined, ...(voice && { voice: voice.id }) };
  return JSON.stringify({ w: first.w, h: first.h, scenes, ...(sound && { sound }), ...(title && { title }) });
}
