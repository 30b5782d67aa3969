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
  /** The id of the dashboard. Null for a folder. */
  readonly id?: string | null;
  readonly newPath?: string;
}

interface TreeAnswer {
  readonly success?: unknown;
  readonly errorMessage?: unknown;
  readonly updatedNode?: { readonly nodeType?: unknown } | null;
}

/**
 * Changes a folder or dashboard at the server. If this fails, shows the error and returns undefined. Then, it
 * also reloads the lists, because the server may have made the change all the same.
 */
export async function changeFolderTree(
  app: App,
  change: TreeChange,
): Promise<TreeAnswer | undefined> {
  const { catalogue, connection, dashboards, messages } = app;
  const answer = await dashboards.requestData<TreeAnswer>(
    { resource: "dashboard", action: "tree", ...change },
    { isIrreversible: true },
  );
  if (answer.ok) {
    const data = answer.data ?? {};
    // For a new folder, `success` must be true. For all other changes, it may be missing.
    const isDone = change.treeAction === "addfolder" ? data.success : data.success !== false;
    if (isDone && !data.errorMessage) return data;
    void messages.alert("", connection.describeError(data));
  } else connection.showFailure(answer);
  void catalogue.refresh();
  return undefined;
}
