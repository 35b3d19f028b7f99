import { withProperties } from '../../base/kind.ts';
import { QZ_DesignFrame_ID } from './QZ_DesignFrame_ID.ts';

/** Holds a mood board: colours, pictures and lettering, with an even margin around them. */
export class QZ_MoodFrame_ID extends withProperties(QZ_DesignFrame_ID, { esize: { width: 760, height: 586 }, text: 'Moodboard' }) {
  override readonly kindTitle = 'Mood board';
  override readonly contentMargin = 30;
  protected override readonly words = { noun: 'mood board', hint: 'Describe a mood', changeHint: 'What should change?' };
}
