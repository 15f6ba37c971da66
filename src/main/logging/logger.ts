import { inspect } from 'node:util';

import { localDay } from '../local-day';
import { appendToLogFile } from './log-file';
import { redactText } from './redact';

export type LogLevel = 'debug' | 'info' | 'warn' | 'error';
type Write = (text: string, ...values: unknown[]) => void;
export type Logger = Record<LogLevel, Write>;
export interface Log extends Logger {
  /** A logger for one area, whose name stands in each of its lines. */
  scope(name: string): Logger;
}

export interface LogTarget {
  /** The lowest level that this target takes. */
  from: LogLevel;
  write(line: string, level: LogLevel): void;
}

const SEVERITY: Record<LogLevel, number> = { debug: 0, info: 1, warn: 2, error: 3 };
const MAX_TEXT_LENGTH = 100_000;

/** Logging never fails the caller: what cannot be rendered or written is left out. */
export function createLog(targets: LogTarget[]): Log {
  const scope = (name: string): Logger => {
    const writer =
      (level: LogLevel): Write =>
      (...values) => {
        const takers = targets.filter((target) => SEVERITY[level] >= SEVERITY[target.from]);
        if (takers.length === 0) return;
        // Redacted as a whole, because a key often follows its name as a value of its own.
        const text = redactText(values.map(render).join(' '));
        const line = `${timestamp(new Date())} [${level}] ${name} - ${text}`;
        for (const target of takers) {
          try {
            target.write(line, level);
          } catch {
            // A full disk or a closed terminal must not stop the work that is being logged.
          }
        }
      };
    return { error: writer('error'), warn: writer('warn'), info: writer('info'), debug: writer('debug') };
  };
  return { ...scope(''), scope };
}

function render(value: unknown): string {
  if (typeof value === 'string') return shorten(value);
  try {
    return shorten(inspect(value, { depth: 4, maxArrayLength: 50, maxStringLength: 5000 }));
  } catch {
    return '[cannot be shown]'; // a getter or an inspection method of the value threw
  }
}

/** Truncates before a word, never inside it: half an API key may be too short to be recognised and redacted. */
function shorten(text: string): string {
  if (text.length <= MAX_TEXT_LENGTH) return text;
  let end = MAX_TEXT_LENGTH;
  while (end > 0 && /[\w.-]/.test(text.charAt(end - 1))) end--;
  return `${text.slice(0, end)}… (${text.length} characters)`;
}

function timestamp(time: Date): string {
  const two = (part: number) => String(part).padStart(2, '0');
  return `${localDay(time)} ${[time.getHours(), time.getMinutes(), time.getSeconds()].map(two).join(':')}`;
}

const isDevelopment = process.env.NODE_ENV === 'development';
const toFile: LogTarget = { from: isDevelopment ? 'debug' : 'info', write: (line) => appendToLogFile(line) };
const toConsole: LogTarget = {
  from: isDevelopment ? 'debug' : 'warn',
  write: (line, level) => console[level](line),
};

/** The log of the main process. A test run keeps its console for the results. */
export const log = createLog(process.env.VITEST ? [toFile] : [toFile, toConsole]);
