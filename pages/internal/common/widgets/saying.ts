import { announce } from './announce.ts';

/** Does something to what is selected, and says so to those who cannot see it: "Deleted Buy milk". `selected` names that. */
export const saying =
  <Subject>(done: string, run: (subject: Subject) => unknown, selected: (subject: Subject) => string): ((subject: Subject) => unknown) =>
  (subject) => {
    const words = selected(subject);
    const answer = run(subject);
    if (words && answer !== false) announce(`${done} ${words}`);
    return answer;
  };
