/*
 * Opens one project in two applications that work with the same service. The first signs its owner
 * up and makes the project; the second gets the first one's service address. Grace becomes a
 * collaborator before her editor opens, so it starts with her role.
 */
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { openEditor, openProject } from './open-project.ts';
import { shareApplication } from './share-application.ts';

/** Ada owns the project; Grace is a member with this role. */
export async function openTogether(
  role: 'Reviewer' | 'Editor',
  components: readonly string[],
  settings?: Record<string, string>,
  drawingType: 'wireframe' | 'mindcove' = 'wireframe',
) {
  // Without settings the argument is undefined, and the default of no options applies. Grace's
  // application does not get them.
  const app = await shareApplication(settings && { settings });
  const { editor: ada, user, project } = await openProject(app, components, drawingType);
  const service = await app.service();
  const member = await service.signUp('grace@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  await projects.addCollaborator(user, project.id, member.username, role);
  const second = await shareApplication({ serviceUrl: await app.serviceUrl() });
  const grace = await openEditor(
    second,
    { ...member, firstName: 'Grace' },
    project,
    drawingType === 'mindcove' ? 'mindcove-editorview' : 'editor',
  );
  await ada.getByRole('button', { name: 'Members' }).getByRole('img').waitFor();
  return { app, ada, grace, user, project, projects, second, member };
}
