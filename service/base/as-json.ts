import type { FastifyReply } from 'fastify';
import { Refusal } from '../Refusal.ts';

/** Answers what `work` does, and a refusal as JSON, with the fields that this kind of refusal has. */
export async function asJSON<Answer>(reply: FastifyReply, work: () => Answer | Promise<Answer>): Promise<Answer | FastifyReply> {
  try {
    return await work();
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    const { status, message, ...fields } = error;
    return reply.code(status).send({ error: message, ...fields });
  }
}
