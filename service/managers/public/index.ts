import { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { Caller } from '../../base/Caller.ts';
import { answer, inProject, inSpace, type Manager, signedIn } from '../../base/manager.ts';
import { reachesRole } from '../../store/members.ts';
import { PublicLinks, publicLinkTables } from '../../store/PublicLinks.ts';
import { Comments } from '../comments/Comments.ts';
import { publicPages } from './pages.ts';

/** Public links: administrators make them, and any browser follows them. */
export default {
  tables: publicLinkTables,
  paths: publicPages,

  calls: {
    QZ_AtelionManager: answer(QZ_AtelionManager, {
      updatePublic: inSpace('Admin', ({ service }, { id }, { slug, share }) => {
        const answer = service.use(PublicLinks).publish('spaces', id, share, slug);
        service.rooms.visitors.checkLinks();
        return answer;
      }),
    }),

    QZ_ProjectManager: answer(QZ_ProjectManager, {
      updateProjectPublic: inProject('Admin', (caller, { id }, { project, slug }) => publish(caller, id, project.share, slug)),
      updateMultipleProjectPublic: signedIn((caller, { projects }) => {
        const links = caller.service.use(PublicLinks);
        const changed = projects.filter(({ id, share }) => caller.project(id, 'Admin').share !== share);
        // What was pinned from a project can only be public after it.
        const isPinned = ({ id }: { id: string }) => caller.project(id).projectType === 'powerup';
        const inOrder = [...changed.filter((item) => !isPinned(item)), ...changed.filter(isPinned)];
        try {
          return links.publishAll(inOrder, caller.user) ? 'success' : null;
        } finally {
          caller.service.rooms.visitors.checkLinks();
        }
      }),
      savePublicLink: inProject('Admin', ({ service, user }, { id }, { link }) => {
        const answer = service.use(PublicLinks).save(id, link, user);
        service.rooms.visitors.tellLink(id);
        return answer;
      }),
      share2: inProject('Admin', (caller, { id }, { project }) => publish(caller, id, project.share, null) === 'success'),
      removePublicURL: inProject('Admin', (caller, { id }) => void publish(caller, id, false, null)),
      changeURLView: inProject('Admin', ({ service }, { id }, { project }) => {
        service.database.run('UPDATE projects SET urlview = ? WHERE id = ?', project.urlview, id);
      }),
      getProjectPublicPermissionObj: inProject('Reviewer', ({ service }, { id, permissionType }) =>
        service.use(PublicLinks).permissionsOf(id, reachesRole(permissionType, 'Admin')),
      ),
      getLinkContents: inProject('Admin', ({ service }, project) => ({
        comments: service.use(Comments).countShown(project),
        hasDocument: service.database.get('SELECT 1 FROM documents WHERE projectid = ?', project.id) !== undefined,
        pins: service.use(PublicLinks).pinsOf(project.id),
      })),
    }),
  },
} satisfies Manager;

/** Turns the link of a project on or off, also for those who are looking. */
function publish({ service, user }: Caller, id: string, share: boolean, slug: string | null): 'success' | 'exist' {
  const answer = service.use(PublicLinks).publish('projects', id, share, slug, user);
  service.rooms.visitors.tellLink(id);
  return answer;
}
