/*
 * Handles embeds, which are projects that show a piece of outside code. An embed is a project row
 * with a row of its own beside it, and "read" joins the two and refuses a project that has no such
 * row. The code is not served under the application's own address: a request there leads to an
 * address with a ticket, and EmbedDocuments answers that. Code written on a board takes a similar
 * way without being stored as an embed. The picture on the card comes from an upload or from the
 * embedded page itself.
 */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { embeddedCodePath, longestCode } from '#contract/embedded-code.ts';
import { QZ_DesignEmbedManager } from '#contract/managers/QZ_DesignEmbedManager.ts';
import { type DesignEmbedRecord, largestDesignFile } from '#contract/records/DesignFileRecord.ts';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { projectId, text } from '#contract/shapes.ts';
import { Beside } from '../../base/Beside.ts';
import type { Caller } from '../../base/Caller.ts';
import { embedRoute } from '../../base/embed-hosts.ts';
import { fetchOutside } from '../../base/fetch-outside.ts';
import { answer, anybody, formPath, inProject, inProjectOrPublic, type Manager, signedIn, uploadPath } from '../../base/manager.ts';
import { publicAddress } from '../../base/origins.ts';
import { NotSignedIn, Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { type Tables, userColumn } from '../../store/Database.ts';
import { projectFolder } from '../../store/Files.ts';
import { PublicLinks } from '../../store/PublicLinks.ts';
import { deleteForGood } from '../projects/trash.ts';
import { EmbedDocuments } from './EmbedDocuments.ts';
import { makeSmallPicture, type SmallPicture, smallType } from './pictures.ts';

export const embedCalls = answer(QZ_DesignEmbedManager, {
  create: signedIn((caller, { spaceId, embed }) => {
    const { database, projects } = caller.service;
    // The id is made here because both rows need it. An embed without an icon gets its type as the
    // category.
    const item = {
      id: randomUUID(),
      title: embed.title,
      projectType: 'designembed',
      drawingType: '',
      category: embed.icon || embed.embedType,
    };
    // Both rows or neither: a project without its embed row would be refused by every later
    // "read".
    return database.transaction(() => {
      const project = projects.create(caller.user, item, caller.place(spaceId));
      database.run(
        'INSERT INTO designEmbeds (projectid, icon, origurl, embedCode, embedType) VALUES ($id, $icon, $origurl, $embedCode, $embedType)',
        { ...embed, id: item.id },
      );
      return project;
    });
  }),
  getDesignEmbed: inProjectOrPublic(({ service }, project) => read(service, project), read),
  updateStatus: inProject('Editor', ({ service }, project, { embed }) => {
    // "read" runs before the update and refuses a project that is no embed.
    service.database.run('UPDATE designEmbeds SET status = ? WHERE projectid = ?', embed.status, read(service, project).id);
    return 'success';
  }),
  updateThumbnail: inProject('Editor', async (caller, project) => {
    // A page that fails or offers nothing leaves no picture, and the card is then emptied. The
    // refusal of "read" is not swallowed, since it is thrown before there is a promise to catch.
    const picture = await offeredPicture(caller, read(caller.service, project).origurl).catch(() => undefined);
    // Fetching takes time, so the project and the right to change it are looked up once more.
    return showOnCard(caller.service, caller.project(project.id, 'Editor'), picture);
  }),
  suggest: signedIn(({ service, user }, { name }) => {
    // Names are compared without regard to case, so "Chart" and "chart" from one user count as one
    // suggestion.
    service.database.run('INSERT INTO suggestedServices (name, username) VALUES (?, ?) ON CONFLICT DO NOTHING', name, user.username);
  }),
  deleteProject: inProject('Admin', deleteForGood, { evenInTrash: true }),
});

/**
 * The first route knows the user or visitor and leads on to an address with a ticket. The second
 * asks for no account, because the ticket stands for the check already made.
 */
export const embedPaths: Manager['paths'] = {
  // Under "/files/" a frame proves its user as an `img` does.
  'GET /files/embeds/:projectId': formPath(
    { projectId },
    inProjectOrPublic(
      ({ service }, project, { reply }) => service.use(EmbedDocuments).leadTo(reply, read(service, project)),
      (service, project, { reply }) => service.use(EmbedDocuments).leadTo(reply, read(service, project)),
    ),
  ),
  [`GET ${embedRoute}`]: formPath(
    { ticket: text },
    anybody((service, { ticket, reply }) => service.use(EmbedDocuments).send(reply, ticket)),
  ),

  // A user who sees a board has its code already, and it runs with none of their rights. On one machine a file needs no account.
  [`POST ${embeddedCodePath}` as const]: formPath(
    { code: z.string().max(longestCode), projectId: projectId.default('') },
    anybody((service, { code, projectId }, caller, cookies) => {
      // The flag also goes to "run", so code from a visitor can be treated more strictly than a
      // member's.
      const isMembers = caller !== undefined || !publicAddress;
      // A stranger has to be a visitor of the board named. No name becomes an empty id, which
      // names no board.
      if (!isMembers && !service.use(PublicLinks).visit(projectId, cookies)) throw new NotSignedIn(403);
      return service.use(EmbedDocuments).run(code, isMembers);
    }),
  ),

  'POST /designembedthumbupload': uploadPath(
    { projectid: projectId },
    inProject('Editor', async ({ service, user }, project, { file }) => {
      // Called only for its refusal, before any work goes into the picture.
      read(service, project);
      return showOnCard(service, project, await makeSmallPicture(user, file.location));
    }),
    largestDesignFile,
  ),
};

function read({ database, url }: Service, { id, title }: ProjectRecord): DesignEmbedRecord {
  const sql = 'SELECT status, icon, origurl, embedCode, embedType FROM designEmbeds WHERE projectid = ?';
  const row = database.get<Omit<DesignEmbedRecord, 'id' | 'title' | 'embedURL'>>(sql, id);
  if (!row) throw new Refusal('This is no embed.');
  return { ...row, id, title, embedURL: `${url}files/embeds/${id}` };
}

/**
 * The file is saved before the card points to it. The path stays the same for each picture, so the
 * time in the query is what makes a browser load the new one.
 */
async function showOnCard({ files, projects }: Service, project: ProjectRecord, picture: SmallPicture | undefined): Promise<'success'> {
  const path = 'designs/card';
  if (picture) await files.save(`${projectFolder(project)}/${path}`, smallType, picture.content);
  else files.delete(`${projectFolder(project)}/${path}`);
  projects.setThumbnail(project, picture ? `${path}?${Date.now()}` : '');
  return 'success';
}

/** What a page wants shown where it is linked. */
async function offeredPicture({ service, user }: Caller, address: string): Promise<SmallPicture | undefined> {
  // The page may be cut at 1,048,576 bytes, as the links to pictures stand near its start. The
  // picture may have ten times that, but is not to be cut, since part of one is of no use.
  const page = await fetchOutside(address, { largest: 2 ** 20, mayCut: true, accept: 'text/html' });
  const offered = await service.use(Beside).run('offeredPicture', page);
  return offered ? makeSmallPicture(user, (await fetchOutside(offered, { largest: 10 * 2 ** 20 })).body) : undefined;
}

/**
 * The status starts empty because "create" gives none. The row of an embed goes with its project
 * by the cascade.
 */
export const embedTables: Tables = {
  designEmbeds: `
    CREATE TABLE designEmbeds (
      projectid TEXT PRIMARY KEY REFERENCES projects (id) ON DELETE CASCADE,
      status TEXT NOT NULL DEFAULT '',
      icon TEXT NOT NULL,
      origurl TEXT NOT NULL,
      embedCode TEXT NOT NULL,
      embedType TEXT NOT NULL
    );
    CREATE TABLE suggestedServices (name TEXT NOT NULL COLLATE NOCASE, username ${userColumn}, PRIMARY KEY (name, username));`,
};
