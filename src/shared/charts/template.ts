export interface TemplateContext {
  readonly [name: string]: unknown;
}

function valueAt(context: unknown, path: string): unknown {
  return path.split(".").reduce<unknown>((value, name) => {
    if (typeof value !== "object" || value === null || !Object.hasOwn(value, name))
      return undefined;
    return (value as TemplateContext)[name];
  }, context);
}

/** Fills places such as {point.name} from the context; what it lacks stays empty. */
export function fillTemplate(template: string, context: TemplateContext): string {
  return template.replace(/\{([\w.]+)\}/g, (_, path: string) =>
    String(valueAt(context, path) ?? ""),
  );
}
