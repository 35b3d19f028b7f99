import { startTestModel } from '#service/ai/model/startTestModel.ts';

type Answer = Parameters<typeof startTestModel>[0];

let answerNow: Answer;
let model: ReturnType<typeof startTestModel> | undefined;

/** `startTestModel()` at one address for all tests, so that they can share an application: each says what it answers. */
export async function shareModel(answer: Answer): ReturnType<typeof startTestModel> {
  answerNow = answer;
  model ??= startTestModel((request) => answerNow(request));
  const shared = await model;
  shared.asked.length = 0;
  return shared;
}
