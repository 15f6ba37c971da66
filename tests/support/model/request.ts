import type { IncomingHttpHeaders } from 'node:http';

import { isRecord, textOr } from '../../../src/shared/values';

/** A request as it arrived, with the parts that tests and scripted replies look at taken out of it. */
export interface ModelRequest {
  path: string;
  headers: IncomingHttpHeaders;
  body: Record<string, unknown>;
  messages: { role: string; text: string }[];
  system: string;
  /** What the person asked last, without the context that the program adds. */
  question: string;
  /** Names of the tools on offer. */
  tools: string[];
  /** Results of the tools that were called since the question, oldest first. */
  toolResults: string[];
  /** Still being answered. */
  open: boolean;
  /** The client left before the answer had ended. */
  givenUp: boolean;
}

export function readRequest(
  path: string,
  headers: IncomingHttpHeaders,
  body: Record<string, unknown>,
): ModelRequest {
  const messages = records(body.messages).map(({ role, content }) => ({
    role: textOr(role, ''),
    text: textOf(content),
  }));
  const isQuestion = ({ role, text }: { role: string; text: string }) =>
    role === 'user' && withoutContext(text) !== '';
  const asked = messages.findLastIndex(isQuestion);
  return {
    path,
    headers,
    body,
    messages,
    system: messages.find(({ role }) => role === 'system' || role === 'developer')?.text ?? '',
    question: withoutContext(messages[asked]?.text ?? ''),
    tools: records(body.tools).map((tool) => (isRecord(tool.function) ? textOr(tool.function.name, '') : '')),
    toolResults: messages.slice(asked + 1).flatMap(({ role, text }) => (role === 'tool' ? [text] : [])),
    open: true,
    givenUp: false,
  };
}

const records = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : []);

/** Content is a text, or a list of parts of which some are texts. */
const textOf = (content: unknown) =>
  textOr(
    content,
    records(content)
      .map((part) => textOr(part.text, ''))
      .join('\n'),
  );

const withoutContext = (text: string) =>
  text
    .replaceAll(/<system-reminder>.*?<\/system-reminder>/gs, '')
    .replace(/(\s*\[Attached[:,] .*\])+\s*$/, '')
    .trim();
