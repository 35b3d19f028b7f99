import { problemText } from '#common/problems.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { Clip } from '#contract/clips.ts';

/** Brings in clips one after the other. One that fails stays in the box, says why, and holds up none. */
export async function bringEach(clips: readonly Clip[], bring: (clip: Clip) => Promise<boolean>): Promise<Clip[]> {
  const brought: Clip[] = [];
  for (const clip of clips) {
    try {
      if (await bring(clip)) brought.push(clip);
    } catch (error) {
      if (Object(error).name === 'AbortError') break;
      display_ActionIndicator(`“${clip.label || clip.host || 'Clip'}”: ${problemText(error)}`, 6000);
    }
  }
  return brought;
}
