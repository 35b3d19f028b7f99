import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { id, projectId, text } from '#contract/shapes.ts';
import { powerupRoute } from '../../base/embed-hosts.ts';
import { anybody, formPath, inProject, type Manager, signedIn, uploadPath } from '../../base/manager.ts';
import { sendFile, sendPublic } from '../../base/send-file.ts';
import { Refusal } from '../../Refusal.ts';
import { projectFolder } from '../../store/Files.ts';
import { powerupCalls, projectCalls } from './calls.ts';
import { assetFolder, Powerups, powerupTables } from './Powerups.ts';
import { sendPowerupFile } from './pages.ts';
import { readShippedPicture } from './shipped/index.ts';
import { needStaff } from './staff.ts';

const largestScreenshot = 100 * 2 ** 20;
/** The most bytes that one user can store in the folder of one power-up. */
const mostStored = 2 ** 30;

/** Small applications that others wrote, for the staff of the store to offer and for projects to install. */
export default {
  tables: powerupTables,
  calls: { QZ_PowerupManager: powerupCalls, QZ_ProjectManager: projectCalls },

  paths: {
    /** Sends the page of a power-up, which runs with no right of its own. */
    [`GET ${powerupRoute}`]: formPath(
      { installationid: id, '*': text },
      anybody((service, { installationid, '*': path, reply }) => sendPowerupFile(service, reply, installationid, path)),
    ),

    /** A picture of a power-up; screenshots may be videos. */
    'POST /powerupupload': uploadPath(
      { powerupid: id, kind: z.enum(['icon', 'thumbnail', 'screenshot']) },
      signedIn((caller, { powerupid, kind, file }) => {
        needStaff(caller);
        const { service, user } = caller;
        const store = service.use(Powerups);
        if (!store.find(powerupid)) throw new Refusal('This power-up is no longer in the store.');
        const isVideo = kind === 'screenshot' && file.type.startsWith('video/');
        if (!isVideo && !file.type.startsWith('image/')) throw new Refusal('This file is no picture.');
        const screenshot = randomUUID();
        const path = kind === 'screenshot' ? `screenshots/${screenshot}` : `${kind}/${powerupid}`;
        service.files.keep(`${assetFolder(powerupid)}/${path}`, file, user);
        if (kind === 'screenshot') store.addScreenshot(powerupid, { id: screenshot, filetype: file.type }, user.username);
        return 'success';
      }),
      largestScreenshot,
    ),

    /** A file that a power-up keeps in its folder of the project. Answers its path as JSON. */
    'POST /powerupfile': uploadPath(
      { projectid: projectId, powerupid: id, filename: text },
      inProject(
        'Editor',
        ({ service, user }, project, { powerupid, filename, file }) => {
          service.use(Powerups).installationOf(project.id, powerupid);
          const folder = `${projectFolder(project)}/powerup/${powerupid}`;
          if (service.files.sizeOf(folder, user) + file.size > mostStored) throw new Refusal('This power-up has no room for more files.');
          const ending = /\.\w{1,16}$/.exec(filename)?.[0] ?? '';
          const path = `${folder}/page/common/assets/${randomUUID()}${ending}`;
          service.files.keep(path, file, user);
          return { status: 'success', message: path, ...(file.type.startsWith('image/') && { thumbnail: path }) };
        },
        { needs: 'canUploadImage' },
      ),
      largestScreenshot,
    ),

    // Visitors of a public link see them too.
    'GET /files/app/lattico/powerups/assets/:id/*': formPath(
      { id, '*': text },
      anybody(async ({ files }, { id, '*': path, reply }) => {
        // What has no thumbnail is its own.
        const plain = path.replace('screenshots/thumbnail/', 'screenshots/');
        const file = files.find(`${assetFolder(id)}/${path}`) ?? files.find(`${assetFolder(id)}/${plain}`);
        const shipped = file ? undefined : await readShippedPicture(id, plain);
        return shipped ? sendPublic(reply, shipped.type, shipped.content) : sendFile(reply, file);
      }),
    ),
  },

  copyProject({ database }, from, to) {
    database.run(
      `INSERT INTO installedPowerups (installationid, projectid, powerupid, sortorder)
       SELECT lower(hex(randomblob(16))), ?, powerupid, sortorder FROM installedPowerups WHERE projectid = ?`,
      to.id,
      from.id,
    );
    database.run(
      `INSERT INTO powerupValues (installationid, name, value, isPublic)
       SELECT copy.installationid, name, value, isPublic FROM powerupValues
       JOIN installedPowerups AS original USING (installationid) JOIN installedPowerups AS copy USING (powerupid)
       WHERE original.projectid = ? AND copy.projectid = ?`,
      from.id,
      to.id,
    );
  },
} satisfies Manager;
