/*
 * Joins the managers of this folder into one array; a new one has to be imported and listed here.
 */
import copies from './copies.ts';
import edits from './edits.ts';
import files from './files.ts';
import labels from './labels.ts';
import moving from './moving.ts';
import pages from './pages.ts';
import projects from './QZ_ProjectManager.ts';
import revisions from './revisions.ts';
import trash from './trash.ts';

export default [projects, copies, edits, files, labels, moving, pages, revisions, trash];
