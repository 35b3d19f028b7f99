import { rm } from 'node:fs/promises';
import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import { z } from 'zod';
import type { Service } from '../Service.ts';
import type { ReceivedFile } from '../store/Files.ts';
import { callerOf, mostFrom, readRequestFields, readUpload, sizeOfBody } from './requests.ts';
import type { Guarded } from './rights.ts';

export interface ServicePath {
  shape: z.ZodObject;
  guarded: Guarded<never, unknown>;
  /** In bytes; only an upload has it. */
  largestFile?: number;
}

interface Exchange {
  request: FastifyRequest;
  reply: FastifyReply;
}

type Fields<Shapes extends z.ZodRawShape> = z.output<z.ZodObject<Shapes>>;

/**
 * A path whose fields come from its address, its query, and a posted form or JSON object; but for JSON they are all texts.
 * A text or a stream is answered as it is, an object as JSON, and nothing as 204.
 */
export const formPath = <Shapes extends z.ZodRawShape>(
  shapes: Shapes,
  guarded: Guarded<NoInfer<Fields<Shapes>> & Exchange, unknown>,
): ServicePath => ({
  shape: z.object(shapes),
  guarded,
});

/** A form with one file, which is gone afterwards unless the work gives it to `service.files.keep`. */
export const uploadPath = <Shapes extends z.ZodRawShape>(
  shapes: Shapes,
  guarded: Guarded<NoInfer<Fields<Shapes>> & Exchange & { file: ReceivedFile }, unknown>,
  largestFile = 256 * 2 ** 20,
): ServicePath => ({ shape: z.object(shapes), guarded, largestFile });

export function addPaths(server: FastifyInstance, service: Service): void {
  for (const [name, { entrance, largestFile }] of service.registry.paths) {
    const [method = '', url = ''] = name.split(' ');

    const run = async (request: FastifyRequest, reply: FastifyReply) => {
      const caller = callerOf(service, request);
      entrance.admit(caller);
      const enter = (fields: object, file?: ReceivedFile) => {
        const all = { ...(request.query as object), ...fields, ...(request.params as object) };
        // Reading a body takes time, in which the sign-in may have ended.
        return entrance.run(
          service,
          caller && callerOf(service, request),
          all,
          { request, reply, ...(file && { file }) },
          request.headers.cookie,
        );
      };
      if (!largestFile) {
        const most = mostFrom(service, request, caller);
        service.gate.holdContent(reply, caller, sizeOfBody(request, most));
        return enter(await readRequestFields(request, most));
      }
      const location = service.files.incoming();
      try {
        await service.gate.keepRoom(service.folder, caller, sizeOfBody(request, largestFile));
        const check = (fields: object) => entrance.check(service, caller, { ...(request.query as object), ...fields });
        const { fields, file } = await readUpload(request, location, largestFile, check);
        return await enter(fields, file);
      } finally {
        await rm(location, { force: true });
      }
    };

    server.route({
      method,
      url,
      handler: async (request, reply) => (await run(request, reply)) ?? (reply.sent ? reply : reply.code(204).send()),
    });
  }
}
