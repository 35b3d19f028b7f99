/** The endings of project files. */
export const projectKinds = ['wire', 'flow', 'dsgn', 'ddoc', 'board'];
