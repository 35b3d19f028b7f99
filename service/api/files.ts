import type { FastifyInstance, FastifyRequest } from 'fastify';
import type { ProjectRecord, Role } from '../../contract/records/ProjectRecord.ts';
import { Caller } from '../managers/Caller.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { projectFolder } from '../store/Files.ts';

type Upload = { Body: FormData };

/** Files come as forms, because a manager call carries none, and are read by their addresses alone, as pictures in a page are. */
export function addFiles(server: FastifyInstance, service: Service): void {
  server.addContentTypeParser('multipart/form-data', { parseAs: 'buffer' }, async (request: FastifyRequest, body: string | Buffer) =>
    new Response(body as Buffer<ArrayBuffer>, { headers: { 'Content-Type': request.headers['content-type'] as string } }).formData(),
  );

  /** A picture or other file of a project; with "pagepicture" the picture of the page whose id is "uid". */
  server.post<Upload>('/upload', async ({ body }) => {
    const project = readProject(service, body, 'project', 'Editor');
    const id = readId(body, 'uid');
    if (body.get('pagepicture') === 'true') {
      await save(service, body, `${projectFolder(project)}/pages/${id}/image/${id}.png`);
      service.pages.notePicture(project, id);
    } else {
      // The name ending tells pages that a picture is its own thumbnail.
      await save(service, body, `${projectFolder(project)}/images/${id}${read(body, 'mime').startsWith('image/svg') ? '.svg' : ''}`);
    }
    return 'success';
  });

  /** The file of a comment, which reviewers write too. */
  server.post<Upload>('/attach', async ({ body }) => {
    const project = readProject(service, body, 'projectid', 'Reviewer');
    const name = `${readId(body, 'feedbackid')}.${read(body, 'ext').replace(/\W/g, '')}`;
    await save(service, body, `${projectFolder(project)}/pages/${readId(body, 'pageid')}/feedback/${name}`);
    return 'success';
  });

  server.get<{ Params: { '*': string } }>('/files/*', async ({ params, headers }, reply) => {
    const path = params['*'];
    // A thumbnail is the picture itself: the page scales it.
    const file = service.files.find(path) ?? service.files.find(path.replace(/\/thumb(nails?)?\//, '/'));
    if (!file) return reply.code(404).type('text/plain').send('There is no such file.');
    const version = `"${file.updateDate}"`;
    reply.header('Cache-Control', 'no-cache').header('ETag', version);
    if (headers['if-none-match'] === version) return reply.code(304).send();
    // What a user uploaded never runs with the rights of the service's own pages.
    reply.header('Content-Security-Policy', "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:");
    reply.header('X-Content-Type-Options', 'nosniff');
    return reply.type(file.type).header('Content-Length', file.size).send(file.read());
  });
}

const read = (form: FormData, name: string) => String(form.get(name) ?? '');

function readProject(service: Service, form: FormData, field: string, role: Role): ProjectRecord {
  return Caller.check(service, { username: read(form, 'username'), password: read(form, 'password') }).project(read(form, field), role);
}

function readId(form: FormData, name: string): string {
  const id = read(form, name);
  if (!/^[\w-]{1,64}$/.test(id)) throw new Refusal('invalid');
  return id;
}

async function save({ files }: Service, form: FormData, path: string): Promise<void> {
  const file = form.get('fileToUpload');
  if (!(file instanceof File) || file.size === 0) throw new Refusal('invalid');
  const type = read(form, 'mime') || file.type;
  await files.save(path, /^[\w.+-]+\/[\w.+-]+$/.test(type) ? type : 'application/octet-stream', new Uint8Array(await file.arrayBuffer()));
}
