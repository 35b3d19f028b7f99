import { rmSync } from 'node:fs';
import { getHeapStatistics } from 'node:v8';
import { z } from 'zod';
import { exportKey, QZ_ExportManager } from '#contract/managers/QZ_ExportManager.ts';
import { QZ_PackManager } from '#contract/managers/QZ_PackManager.ts';
import { projectId, text } from '#contract/shapes.ts';
import { needsExportRight } from '../../base/Caller.ts';
import { answer, anybody, command, formPath, inProject, inProjectOrPublic, type Manager, uploadPath } from '../../base/manager.ts';
import { inTurns } from '../../base/one-at-a-time.ts';
import { sendFile } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import type { ReceivedFile } from '../../store/Files.ts';
import { PublicLinks, type VisitedProject } from '../../store/PublicLinks.ts';
import { collectProject, digestOf, writeArchive } from './project-file.ts';

const keptFor = 24 * 3_600_000;
const noDrawing = 'This service cannot draw pages.';
const withoutPDF = command('Reviewer', z.object({}), (rooms, socket, { cmd }) => void rooms.answer(socket, { cmd, error: noDrawing }));

/** What was exported lies here for a day, for the user who has asked for it and as long as the project is open to them. */
export default {
  tables: {
    exports: `
      CREATE TABLE exports (
        key TEXT PRIMARY KEY,
        source TEXT NOT NULL,
        isPublic INTEGER NOT NULL,
        createDate INTEGER NOT NULL
      )`,
    'what visitors export is written once': `ALTER TABLE exports ADD digest TEXT NOT NULL DEFAULT ''`,
  },

  calls: {
    QZ_PackManager: answer(QZ_PackManager, { exportComponentAsImage: inProject('Reviewer', cannotDraw) }),
    QZ_ExportManager: answer(QZ_ExportManager, {
      exportPDFText: inProject('Reviewer', cannotDraw),
      exportPDF: inProject('Reviewer', cannotDraw),
      exportAsWire: inProjectOrPublic(
        async (caller, { id }, { key }) => {
          const { service, user } = caller;
          const project = caller.project(id, 'Reviewer', needsExportRight);
          return keep(service, key, id, await writeArchive(service, id, await collectProject(service, project)), user);
        },
        async (service, project, { key }) => {
          if (!project.enableExport) throw new Refusal('This link does not allow exports.');
          return forVisitors(() => giveVisitor(service, project, key), project.id);
        },
      ),
    }),
  },

  /** A window makes its own PDFs. One of another version hears why there is none. */
  commands: {
    exportdocpdf: withoutPDF,
    exportmdpdf: withoutPDF,
  },

  paths: {
    /** What the application has drawn, for use under an address. */
    'POST /fileexport': uploadPath(
      { project: projectId, key: exportKey },
      inProject('Reviewer', ({ service, user }, project, { key, file }) => keep(service, key, project.id, file, user), needsExportRight),
    ),

    'GET /files/app/lattico/fileexport/:name': formPath(
      { name: text },
      anybody((service, { name, request, reply }, caller) => {
        const key = `app/lattico/fileexport/${name}`;
        const { source = '', isPublic } = find(service, key) ?? {};
        const file = service.files.find(key);
        const isAllowed = isPublic
          ? service.use(PublicLinks).visit(source, request.headers.cookie)?.enableExport
          : caller && file?.uploader === caller.user.username && service.projects.find(caller.user, source);
        // A link to it stores it, wherever that stands.
        return sendFile(reply.header('Content-Disposition', 'attachment'), isAllowed ? file : undefined);
      }),
    ),
  },

  tidy({ database, files }) {
    const old = database.all<{ key: string }>('DELETE FROM exports WHERE createDate < ? RETURNING key', Date.now() - keptFor);
    for (const { key } of old) files.delete(key);
  },
} satisfies Manager;

function cannotDraw(): never {
  throw new Refusal(noDrawing);
}

const find = ({ database }: Service, key: string) =>
  database.get<{ source: string; isPublic: number }>('SELECT source, isPublic FROM exports WHERE key = ?', key);

/** A key is used once: nobody puts something else under the address that another was given. */
function keep(service: Service, key: string, source: string, file: Omit<ReceivedFile, 'name'>, user?: UserRow): string {
  if (find(service, key)) {
    rmSync(file.location, { force: true });
    return 'fail';
  }
  service.files.keep(key, file, user);
  service.database.run(
    'INSERT INTO exports (key, source, isPublic, createDate) VALUES (?, ?, ?, ?)',
    key,
    source,
    Number(!user),
    Date.now(),
  );
  return 'success';
}

const forVisitors = inTurns(1, 1000);

/** In bytes: an archive takes several times as much memory as the texts in it, and would end the service. */
const mostForVisitors = getHeapStatistics().heap_size_limit / 8;

/** A visitor needs no account, so however many ask, the disk holds one archive of the project as it is now. */
async function giveVisitor(service: Service, project: VisitedProject, key: string): Promise<string> {
  if (find(service, key)) return 'fail';
  if (service.pages.sizeOfShown(project) > mostForVisitors) throw new Refusal('This project is too large to be exported by visitors.');
  const entries = await collectProject(service, project, project);
  const digest = digestOf(entries);
  const sql = 'SELECT key FROM exports WHERE source = ? AND isPublic AND digest = ?';
  const written = service.database.get<{ key: string }>(sql, project.id, digest);
  if (written) {
    service.files.copy(written.key, key);
    service.database.run('INSERT INTO exports VALUES (?, ?, 1, ?, ?)', key, project.id, Date.now(), digest);
    return 'success';
  }
  const answer = keep(service, key, project.id, await writeArchive(service, project.id, entries));
  service.database.run('UPDATE exports SET digest = ? WHERE key = ?', digest, key);
  return answer;
}
