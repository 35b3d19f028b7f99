/** What is drawn of several components: the `aitype` that asks for it, by the name or the frame under which it is offered. */
export const drawnForms: Readonly<Record<string, string>> = {
  'Flowchart / Diagram': 'genflow',
  Brainstorm: 'genwhiteboard',
  Moodboard: 'genmoodboard',
  'Cloud Architecture': 'gencloudarchitecture',
  'Sequence Diagram': 'gensequence',
  'Database Diagram': 'gendbdiagram',
  QZ_WireframeLite_ID: 'genwireframelite',
};
