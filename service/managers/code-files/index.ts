/*
 * Connects the calls and the socket command for code files to `CodeFiles`, which holds them.
 * Reviewers may list and download, while changes and writing by the AI need an Editor. Writing
 * starts with a command instead of a call: its text goes to the project's room in parts, and the
 * one who asked gets a reply at the end.
 */
import { codeRequest } from '#contract/ai/requests.ts';
import { QZ_BuildFileModeManager } from '#contract/managers/QZ_BuildFileModeManager.ts';
import { writeCode } from '../../ai/coding/write-code.ts';
import { Requests } from '../../ai/Requests.ts';
import { answer, command, inProject, type Manager } from '../../base/manager.ts';
import { CodeFiles, codeTables } from './CodeFiles.ts';

/** Pages and parts of them as code, which the AI writes. */
export default {
  tables: codeTables,

  calls: {
    QZ_BuildFileModeManager: answer(QZ_BuildFileModeManager, {
      listFiles: inProject('Reviewer', ({ service }, project) => {
        const files = service.use(CodeFiles);
        return { files: files.list(project), data: files.order(project), writing: files.writing(project.id) };
      }),
      createFile: inProject('Editor', ({ service, user }, project, { file }) =>
        service.use(CodeFiles).create(project, file, user.username),
      ),
      saveData: inProject('Editor', ({ service }, project, { data: { tree, convertType = null, version } }) => {
        const files = service.use(CodeFiles);
        // A caller that sends no version is given the current one, so it counts as having seen the
        // latest order. If the order is not kept, the answer carries the stored one, from which
        // the caller can go on.
        const isKept = files.saveOrder(project, tree, convertType, version ?? files.order(project).version);
        return isKept ? {} : { newer: files.order(project) };
      }),
      downloadBuildFile: inProject('Reviewer', ({ service }, project, { id }) => service.use(CodeFiles).read(project.id, id).code),
      renameFile: inProject('Editor', ({ service }, project, { id, name }) => service.use(CodeFiles).rename(project.id, id, name)),
      deleteFile: inProject('Editor', ({ service }, project, { id }) => service.use(CodeFiles).delete(project.id, id)),
    }),
  },

  commands: {
    convertdesign2code: command('Editor', codeRequest, ({ service }, socket, { cmd, fileid, data }) => {
      const files = service.use(CodeFiles);
      const { projectId } = socket.data;
      // Goes to the whole project and not just to the asking socket. The `fileid` tells windows
      // which file the text belongs to.
      const tell = (text: string) => service.rooms.tell(projectId, { cmd: 'codepart', fileid, text });
      // Not awaited, so the command returns at once, however long the model takes. The reply below
      // is made after `write` has finished, and reaches the socket through `Requests`.
      void service.use(Requests).answer(socket, cmd, data, async (asking) => {
        await files.write(projectId, fileid, (metadata) => writeCode(asking, metadata, tell));
        return { data: { fileid } };
      });
      return undefined;
    }),
  },

  copyProject: (service, from, to) => service.use(CodeFiles).copy(from.id, to.id),
} satisfies Manager;
