import { type NodeData, QZ_SiteMapManager } from '#contract/managers/QZ_SiteMapManager.ts';
import { answer, inProject, type Manager } from '../base/manager.ts';
import type { Service } from '../Service.ts';

/** The addresses, notes, icons and files of the sitemap's nodes. */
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
    sitemapNodeFiles: `
      ALTER TABLE sitemapNodes ADD icon TEXT NOT NULL DEFAULT '';
      ALTER TABLE sitemapNodes ADD thumbnail TEXT NOT NULL DEFAULT '';
      ALTER TABLE sitemapNodes ADD files TEXT NOT NULL DEFAULT '[]';`,
  },

  calls: {
    QZ_SiteMapManager: answer(QZ_SiteMapManager, {
      listNode_data: inProject('Reviewer', ({ service }, { id }) => listNodes(service, id)),
      updateNode_data: inProject('Editor', ({ service }, project, { nodeData }) => {
        const { id, url, notes, icon = '', thumbnail = '', files = [] } = nodeData;
        service.database.run(
          'INSERT OR REPLACE INTO sitemapNodes (projectId, id, url, notes, icon, thumbnail, files) VALUES (?, ?, ?, ?, ?, ?, ?)',
          project.id,
          id,
          url,
          notes,
          icon,
          thumbnail,
          JSON.stringify(files),
        );
      }),
    }),
  },

  copyProject: ({ database }, from, to) => database.copyRows('sitemapNodes', from.id, to.id),
} satisfies Manager;

const listNodes = ({ database }: Service, projectId: string): NodeData[] =>
  database
    .all<Record<keyof NodeData, string>>('SELECT * FROM sitemapNodes WHERE projectId = ?', projectId)
    .map((row) => ({ ...row, files: JSON.parse(row.files) }));
