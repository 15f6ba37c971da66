import type { Script } from './answer';
import type { ModelRequest } from './request';
import { answerOnTheSide } from './side-answers';
import { chooseTopic } from './topics';

/**
 * What the played model says when no test has scripted it. `onTheSide` tells that the program asked, not a person.
 */
export function ownAnswer(request: ModelRequest): { onTheSide: boolean; answer: Script } {
  const text = answerOnTheSide(request);
  return text === undefined
    ? { onTheSide: false, answer: answerQuestion(request) }
    : { onTheSide: true, answer: { text } };
}

/** Looks around in the vault first, where it may, as a good model would. */
function answerQuestion({ question, tools, toolResults }: ModelRequest): Script {
  const topic = chooseTopic(question);
  const steps = topic.steps.filter(({ toolCalls }) => toolCalls.every(({ name }) => tools.includes(name)));
  return steps[toolResults.length] ?? topic.answer;
}
