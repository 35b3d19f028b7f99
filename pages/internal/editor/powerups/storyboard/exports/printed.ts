/*
 * Builds the HTML of a storyboard for printing as one string: the title, then each scene that has
 * frames, with its frames in order. Whether there are pictures is settled once for the whole
 * board, because it changes the markup of every frame.
 */
import './printed.css';
import { htmlEncode } from '#common/utils/escaping.ts';
import { frameOrder, type PlacedFrame, type Storyboard } from '#contract/powerups/storyboard.ts';
import { projectFolders } from '../../base/project.ts';
import { parseMarkdown } from '../../markdown.ts';
import { getCoverMediaUrl } from '../../planning/covers.ts';
import { sceneTitleOf, storyboardTitle } from './texts.ts';

/** A storyboard as it stands on paper. Without any picture it is a list of texts. */
export function printedStoryboard(board: Storyboard): string {
  const folders = projectFolders();
  const pictureOf = ({ frame: { coverType, coverFileID } }: PlacedFrame) =>
    coverType === 'image' && coverFileID ? getCoverMediaUrl(folders, coverFileID) : '';
  const frames = frameOrder(board);
  const hasPictures = frames.some(pictureOf);
  const draw = (placed: PlacedFrame) => {
    const { frame, number } = placed;
    const url = pictureOf(placed);
    const title = frame.title || 'Untitled';
    const picture = url ? `<img src="${htmlEncode(url)}" alt="${htmlEncode(title)}">` : '';
    // As soon as one frame has a picture, the others get an empty figure, so that all sections
    // have the same parts.
    return `<section>${hasPictures ? `<figure>${picture}</figure>` : ''}
      <h4><span>${htmlEncode(number)}</span> ${htmlEncode(title)}</h4>${parseMarkdown(frame.description)}</section>`;
  };
  const scenes = board.scenes.filter((scene) => scene.frames.length > 0);
  const body = scenes.map((scene) => {
    // A heading tells scenes apart, so a board with a single filled scene goes without.
    const heading = scenes.length > 1 ? `<h2>${htmlEncode(sceneTitleOf(scene))}</h2>` : '';
    // Compares the objects themselves, so frameOrder has to hand out the very scenes of this
    // board; copies would leave every scene empty.
    const own = frames.filter((placed) => placed.scene === scene);
    return `${heading}<div class="printed-frames ${hasPictures ? 'has-pictures' : ''}">${own.map(draw).join('')}</div>`;
  });
  return `<h1>${htmlEncode(storyboardTitle(board))}</h1>${body.join('')}`;
}
