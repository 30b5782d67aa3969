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
  /** The id of the dashboard. Null if a folder is changed. */
  readonly id?: string | null;
  readonly newPath?: string;
}

interface TreeAnswer {
  readonly success?: unknown;
  readonly errorMessage?: unknown;
  readonly updatedNode?: { readonly nodeType?: unknown } | null;
}

/**
 * Changes a folder or dashboard at the server. After a failure, shows the error, reloads the lists and
 * returns undefined. The lists are reloaded because the server may have made the change although its answer
 * was lost.
 */
export async function changeFolderTree(
  app: App,
  change: TreeChange,
): Promise<TreeAnswer | undefined> {
  const { catalogue, connection, dashboards, messages } = app;
  const answer = await dashboards.requestWithContext<TreeAnswer>(
    { resource: "dashboard", action: "tree", ...change },
    { isIrreversible: true },
  );
  if (answer.ok) {
    const data = answer.data ?? {};
    // Servers confirm a new folder with `success`. For all other changes, they may leave this field out.
    const isDone = change.treeAction === "addfolder" ? data.success : data.success !== false;
    if (isDone && !data.errorMessage) return data;
    void messages.alert("", connection.findErrorMessage(data));
  } else connection.showFailure(answer);
  void catalogue.reloadVisibleLists();
  return undefined;
}
