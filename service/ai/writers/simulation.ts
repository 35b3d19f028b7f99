import { answerOf, modelOf, simulation, simulationLimits } from '#contract/ai/simulation.ts';
import { isRecord } from '#contract/plain-data.ts';
import { findPoints } from '#contract/powerups/simulator.ts';
import { Refusal } from '../../Refusal.ts';
import { writer } from '../writer.ts';

export default writer({
  asked: ['QZ_DataSimulator_ID'],
  answers: simulation,
  reply: (answer, { present }) => ({ generatedsimulation: JSON.stringify(modelOf(answer, present)) }),
  async finish({ generatedsimulation }) {
    // Agents have this kind in the main process, without the world.
    const { searchPlaces } = await import('../../stock/world/search-places.ts');
    const model = JSON.parse(String(generatedsimulation));
    await findPoints(model, (name) => searchPlaces(name, 1));
    return { generatedsimulation: JSON.stringify(model) };
  },
  changes: {
    as: 'whole',
    read(present) {
      const answer = answerOf(present);
      // Written anew it would lose the rest.
      const isLarge = (Object.keys(simulationLimits) as (keyof typeof simulationLimits)[]).some(
        (list) => answer[list].length > simulationLimits[list],
      );
      if (isLarge || !isRecord(present)) throw new Refusal('This simulation is too large for the AI to change.');
      return answer;
    },
  },
});
