import { createHash } from 'node:crypto';

import { isRecord, textOr } from '../../shared/values';
import type { ToolDeclaration } from './model';

const MAX_LENGTH = 64;

/** A tool's name as endpoints accept it: at most 64 letters, digits, "_" and "-". */
export function wireToolName(name: string): string {
  const plain = name.replace(/[^\w-]/g, '_') || 'unnamed';
  if (plain.length <= MAX_LENGTH) return plain;
  const mark = createHash('sha256').update(name).digest('hex').slice(0, 8);
  return `${plain.slice(0, MAX_LENGTH - 9)}_${mark}`;
}

/** The original name of a tool that a model calls by its wire name. */
export function toolNameOf(wireName: string, tools: ToolDeclaration[] = []): string {
  return tools.find((tool) => wireToolName(tool.name) === wireName)?.name ?? wireName;
}

/** Removes duplicate tool names, which endpoints reject; the first tool with a name wins. */
export function toWireTools(tools: ToolDeclaration[], describesNoParameters = true): object[] {
  const wire = new Map<string, object>();
  for (const { name, description, parameters } of tools) {
    const wireName = wireToolName(name);
    if (wire.has(wireName)) continue;
    // Strict endpoints reject the whole request when the schema has no type or no properties.
    const schema = { type: 'object', properties: {}, ...parameters };
    const declared = {
      name: wireName,
      description,
      parameters: describesNoParameters ? schema : withoutEmptyObjects(schema),
    };
    wire.set(wireName, { type: 'function', function: declared });
  }
  return [...wire.values()];
}

/**
 * For endpoints that reject an object without properties. Such an argument becomes a string: models write the object as
 * JSON text, which is parsed when the call is validated.
 */
function withoutEmptyObjects(schema: Record<string, unknown>): object | undefined {
  if (isEmptyObject(schema)) return undefined;
  const simplify = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(simplify);
    if (!isRecord(value)) return value;
    if (isEmptyObject(value))
      return { type: 'string', description: `${textOr(value.description, '')} (JSON)`.trim() };
    return Object.fromEntries(Object.entries(value).map(([name, item]) => [name, simplify(item)]));
  };
  return simplify(schema) as object;
}

const isEmptyObject = ({ type, properties }: Record<string, unknown>): boolean =>
  type === 'object' && (!isRecord(properties) || Object.keys(properties).length === 0);
