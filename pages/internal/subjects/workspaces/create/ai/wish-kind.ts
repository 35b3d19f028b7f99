/** What is drawn, whatever it is about: "Mind map of an app". */
const boardThings =
  /\b(mind ?maps?|flow ?charts?|diagrams?|charts?|tables?|road ?maps?|journey|kanban|time ?lines?|notes?|brainstorm\w*|checklists?|agenda|retro\w*|plan(?:s|ning)?|swot|canvas|ideas?|workshops?|personas?|videos?|posters?|floor ?plans?|ablauf\w*|notizen|ideen|zeitplan|projektplan)\b/i;

/** Words for screens that leave no doubt. */
const screenThings =
  /\b(wire ?frames?|mock-?ups?|screens?|ui|user interface|prototypes?|landing pages?|home ?pages?|log-?in|sign-?(?:in|up)|onboarding|bildschirme?|startseite|anmeldung|prototyp\w*)\b/i;

const productThings = /\b(apps?|web ?sites?|web ?pages?|web ?shops?|online shops?|dashboards?|web-?seiten?|webauftritt|onlineshop)\b/i;

/** Whether a wish is for the screens of something, which become pages. Anything else is drawn on a board. */
export const wantsScreens = (words: string): boolean => screenThings.test(words) || (productThings.test(words) && !boardThings.test(words));
