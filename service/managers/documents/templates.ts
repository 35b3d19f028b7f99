/*
 * Builds the built-in templates once, when the module loads. Each is written as a title with named
 * sections, and `template` turns that into the JSON of a document with one block, which holds the
 * same content twice: as operations for the Quill editor and as HTML.
 */
import type { TemplateRecord } from '#contract/records/DocumentRecord.ts';

/** The templates that come with the service: headings, each with a question that its writer replaces. */
export const builtInTemplates: (TemplateRecord & { data: string })[] = [
  template('design-brief', 'Design brief', 'goals, audience, scope', {
    Problem: 'What is hard for people today, and how do we know?',
    Audience: 'Who will use this, and in which situation?',
    Goals: 'What will be different when we have succeeded?',
    Scope: 'What belongs to this work, and what does not?',
    Milestones: 'What is due when, and who decides?',
  }),
  template('feature-outline', 'Feature outline', 'requirements, hand-off', {
    Summary: 'The feature in two sentences.',
    Screens: 'Link each screen and its important components.',
    Behaviour: 'What happens at each step, also when something is empty, slow or fails?',
    'Open questions': 'What is not decided yet, and who will find out?',
  }),
  template('meeting-notes', 'Meeting notes', 'review, agenda, decisions', {
    Participants: 'Who was there?',
    Agenda: 'What did we look at?',
    Decisions: 'What did we agree on, and why?',
    'Next steps': 'Who does what, and by when?',
  }),
];

/**
 * Has to stay a function declaration: the list above calls it while the module loads, before a
 * `const` here would have a value.
 */
function template(id: string, title: string, tags: string, sections: Record<string, string>) {
  // Quill keeps the heading level on the line break that ends the line, not on the words.
  const heading = (text: string, header: number) => [{ insert: text }, { insert: '\n', attributes: { header } }];
  const entries = Object.entries(sections);
  const ops = [...heading(title, 1), ...entries.flatMap(([name, text]) => [...heading(name, 2), { insert: `${text}\n` }])];
  // Nothing is escaped, so titles and questions must not contain `<` or `&`. Sections keep the
  // order in which they are written.
  const html = `<h1>${title}</h1>${entries.map(([name, text]) => `<h2>${name}</h2><p>${text}</p>`).join('')}`;
  const data = JSON.stringify({ title, blocks: [{ quilljs_editor: JSON.stringify({ ops }), quilljs_html: html }] });
  return { id, title, tags, clientid: '', creator: null, approved: true, data };
}
