import type { App } from "../../app/App.ts";

export interface TreeChange {
  readonly treeAction:
    | "sethome"
    | "removehome"
    | "removedashboard"
    | "removefolder"
    | "renamedashboard"
    | "renamefolder"
    | "addfolder";
  readonly path: string;
  /** The dashboard; null for a folder. */
  readonly id?: string | null;
  readonly newPath?: string;
}

interface TreeAnswer {
  readonly success?: unknown;
  readonly errorMessage?: unknown;
  readonly updatedNode?: { readonly nodeType?: unknown } | null;
}

/**
 * Changes folders or dashboards at the server. If that fails, the user is told, and nothing is given. The
 * server may have done it all the same, or somebody else was there before: the lists tell.
 */
export async function changeTree(app: App, change: TreeChange): Promise<TreeAnswer | undefined> {
  const { catalogue, connection, dashboards, messages } = app;
  const answer = await dashboards.ask<TreeAnswer>(
    { resource: "dashboard", action: "tree", ...change },
    { isFinal: true },
  );
  if (answer.ok) {
    const data = answer.data ?? {};
    // There is a new folder only if the server says so.
    const isDone = change.treeAction === "addfolder" ? data.success : data.success !== false;
    if (isDone && !data.errorMessage) return data;
    void messages.alert("", connection.describeError(data));
  } else connection.showFailure(answer);
  void catalogue.refresh();
  return undefined;
}
