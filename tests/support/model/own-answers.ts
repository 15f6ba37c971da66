import type { Script } from './answer';
import type { ModelRequest } from './request';
import { answerOnTheSide } from './side-answers';
import { chooseTopic } from './topics';

/**
 * The default answers of the fake model, when a test has scripted none. `onTheSide` marks background requests of the
 * program, which no person has asked.
 */
export function ownAnswer(request: ModelRequest): { onTheSide: boolean; answer: Script } {
  const text = answerOnTheSide(request);
  return text === undefined
    ? { onTheSide: false, answer: answerQuestion(request) }
    : { onTheSide: true, answer: { text } };
}

/** Calls tools to read the vault first, if the request offers them. */
function answerQuestion({ question, tools, toolResults }: ModelRequest): Script {
  const topic = chooseTopic(question);
  const steps = topic.steps.filter(({ toolCalls }) => toolCalls.every(({ name }) => tools.includes(name)));
  return steps[toolResults.length] ?? topic.answer;
}
