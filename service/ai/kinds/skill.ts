import { skill } from '../../../contract/ai/skill.ts';
import { assetPath } from '../../../contract/artwork.ts';
import { matchArtwork } from '../../../contract/match-artwork.ts';
import { readPack } from '../../managers/artwork/sources.ts';
import { kind } from '../kind.ts';

/** The instructions of a skill, from a few words about it. Its icon is a picture of the libraries. */
export default kind({
  asked: ['genideaskill', 'genltskill'],
  answers: skill,
  reply: ({ name, description, instructions, question, picture, tags }) => ({
    ...{ name, description, systemPrompt: instructions, placeholderText: question, tags: tags.join(', ') },
    titleIcon: picture,
  }),
  async finish(draft) {
    const found = matchArtwork(String(draft.titleIcon), (await readPack('emoji')).entries);
    return { ...draft, titleIcon: found ? assetPath('illustrations', 'emoji', found.n) : '' };
  },
});
