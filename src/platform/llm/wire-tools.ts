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
    const schema = toWireSchema(parameters);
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
 * Strict endpoints reject the whole request when one schema has no type or no properties, names a choice (`anyOf`) instead
 * of them, has a list without items, or calls a property `required` in itself, as old schemas do. The calls are still
 * validated against the original schema.
 */
function toWireSchema(parameters: object): Record<string, unknown> {
  const { anyOf, oneOf, allOf, properties, required, ...others } = parameters as Schema;
  const choices = [anyOf, oneOf, allOf].flat().filter(isRecord);
  const all = [...choices.map((choice) => choice.properties), properties].filter(isRecord);
  const schema = { type: 'object', properties: Object.assign({}, ...all) as Schema, ...others };
  const complete = Array.isArray(required) ? { ...schema, required } : schema;
  return mapObjects(complete, (value) => {
    const { required: needed, ...rest } = value;
    const known = typeof needed === 'boolean' ? rest : value;
    return known.type === 'array' && !known.items ? { ...known, items: {} } : known;
  }) as Schema;
}

type Schema = Record<string, unknown>;

/** Copies data with its records changed, from the outside to the inside. */
function mapObjects(value: unknown, change: (record: Schema) => Schema): unknown {
  if (Array.isArray(value)) return value.map((item) => mapObjects(item, change));
  if (!isRecord(value)) return value;
  const entries = Object.entries(change(value));
  return Object.fromEntries(entries.map(([name, item]) => [name, mapObjects(item, change)]));
}

/**
 * For endpoints that reject an object without properties. Such an argument becomes a string: models write the object as
 * JSON text, which is parsed when the call is validated.
 */
function withoutEmptyObjects(schema: Schema): object | undefined {
  if (isEmptyObject(schema)) return undefined;
  return mapObjects(schema, (value) =>
    isEmptyObject(value)
      ? { type: 'string', description: `${textOr(value.description, '')} (JSON)`.trim() }
      : value,
  ) as object;
}

const isEmptyObject = ({ type, properties }: Schema): boolean =>
  type === 'object' && (!isRecord(properties) || Object.keys(properties).length === 0);
