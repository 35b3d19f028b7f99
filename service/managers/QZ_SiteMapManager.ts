import { QZ_SiteMapManager } from '../../contract/managers/QZ_SiteMapManager.ts';
import { answer, inProject, type Manager } from '../base/manager.ts';
import type { Service } from '../Service.ts';

/** The addresses and notes of the sitemap's nodes. */
export default {
  tables: {
    sitemapNodes: `
      CREATE TABLE sitemapNodes (
        projectId TEXT NOT NULL REFERENCES projects (id) ON DELETE CASCADE,
        id TEXT NOT NULL,
        url TEXT NOT NULL,
        notes TEXT NOT NULL,
        PRIMARY KEY (projectId, id)
      );
      CREATE TRIGGER nodeOfDeletedPage AFTER DELETE ON pages BEGIN
        DELETE FROM sitemapNodes WHERE projectId = old.projectid AND id = old.eid;
      END;`,
  },

  calls: {
    QZ_SiteMapManager: answer(QZ_SiteMapManager, {
      listNode_data: inProject('Reviewer', ({ service }, { id }) => listNodes(service, id)),
      updateNode_data: inProject('Editor', ({ service }, project, { nodeData: { id, url, notes } }) => {
        service.database.run(
          'INSERT OR REPLACE INTO sitemapNodes (projectId, id, url, notes) VALUES (?, ?, ?, ?)',
          project.id,
          id,
          url,
          notes,
        );
      }),
    }),
  },

  copyProject({ database }, from, to) {
    database.run('INSERT INTO sitemapNodes SELECT ?, id, url, notes FROM sitemapNodes WHERE projectId = ?', to.id, from.id);
  },
} satisfies Manager;

const listNodes = ({ database }: Service, projectId: string) =>
  database.all<Record<'id' | 'projectId' | 'url' | 'notes', string>>(
    'SELECT id, projectId, url, notes FROM sitemapNodes WHERE projectId = ?',
    projectId,
  );
