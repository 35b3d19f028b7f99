import { toolWriter } from '../writer.ts';
import { draftOf, threeSkills, withSkillIcon } from './skill.ts';

/** Several skills to choose from, for somebody who wants to be surprised. */
export default toolWriter({
  asked: ['genideaskills'],
  answers: threeSkills,
  reply: (answer) => ({ drafts: answer.skills.map(draftOf) }),
  finish: async ({ drafts }) => ({ drafts: await Promise.all((drafts as ReturnType<typeof draftOf>[]).map(withSkillIcon)) }),
});
