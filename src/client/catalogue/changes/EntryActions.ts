import { observeFields } from "../../../shared/core/observeFields.ts";
import { format } from "../../../shared/text/texts.ts";
import { escapeMarkup } from "../../../shared/ui/Messages.ts";
import { NamePrompt } from "../../../shared/ui/prompt/NamePrompt.ts";
import { validateName } from "../../../shared/ui/prompt/validateName.ts";
import type { App } from "../../app/App.ts";
import type { Entry } from "../entries/entries.ts";
import { encodeSpacesInPath, replaceNameInPath } from "../paths.ts";
import { canEditEntries } from "./canEditEntries.ts";
import { changeFolderTree } from "./changeFolderTree.ts";

interface EntryCommand {
  readonly itemId: string;
  readonly icon: string;
  readonly text: string;
  readonly run: () => void;
}

interface EntryMenu {
  readonly entry: Entry;
  /** The element of the entry in its list. The menu opens beside this element. */
  readonly element: Element;
  readonly commands: readonly EntryCommand[];
}

/**
 * The menu that opens after a long press on a folder or dashboard in a list. It can rename and delete the
 * entry, and make it the home dashboard.
 */
export class EntryActions {
  readonly #app: App;
  menu: EntryMenu | undefined = undefined;
  /** The last prompt for a new name. It may already be closed. */
  renamePrompt: NamePrompt | undefined = undefined;

  constructor(app: App) {
    this.#app = app;
    observeFields(this);
  }

  /** Returns false if there is nothing that the user may do with the entry. Then, no menu opens. */
  tryOpenMenu(entry: Entry, element: Element): boolean {
    const commands = this.#listCommands(entry);
    if (commands.length > 0) this.menu = { entry, element, commands };
    return commands.length > 0;
  }

  closeMenu(): void {
    this.menu = undefined;
  }

  #listCommands(entry: Entry): readonly EntryCommand[] {
    const { features, texts } = this.#app;
    const { categoryId, type, isHome } = entry;
    if (categoryId === undefined || !features.hasFeature("deleteDashboards")) return [];
    const home: EntryCommand = {
      itemId: "setHomeDashboardContainer",
      icon: "orvane-homeb.svg",
      text: isHome ? texts.REMOVE_DEFAULT : texts.SET_DEFAULT,
      run: () => void this.#toggleHomeDashboard(entry),
    };
    const changes: readonly EntryCommand[] = [
      {
        itemId: "deleteDashboardContainer",
        icon: "trashcang.svg",
        text: texts.DELETE,
        run: () => void this.#delete(entry),
      },
      {
        itemId: "renameDashboardContainer",
        icon: "editg.svg",
        text: texts.IDS_BTN_RENAME_R,
        run: () => this.#askForNewName(entry),
      },
    ];
    return [
      ...(features.hasFeature("mobileAppDefaultDashboard") ? [home] : []),
      ...(canEditEntries({ type, categoryId }, this.#app) ? changes : []),
    ];
  }

  async #toggleHomeDashboard(entry: Entry): Promise<void> {
    const { catalogue, messages, texts } = this.#app;
    const { isHome, path } = entry;
    const question = isHome ? texts.REMOVE_DEFAULT : texts.SET_DEFAULT;
    if (!(await messages.confirm("", question))) return;
    const treeAction = isHome ? "removehome" : "sethome";
    if (!(await changeFolderTree(this.#app, { treeAction, path }))) return;
    catalogue.changeEntries((entries) =>
      entries.map((each) => ({ ...each, isHome: !isHome && isSameEntry(each, entry) })),
    );
  }

  async #delete(entry: Entry): Promise<void> {
    const { catalogue, messages, texts } = this.#app;
    const { id, isFolder, name, path } = entry;
    const question = format(texts.CONFIRM_DELETE_NODE, escapeMarkup(name));
    if (!(await messages.confirm("", question))) return;
    const treeAction = isFolder ? "removefolder" : "removedashboard";
    if (!(await changeFolderTree(this.#app, { treeAction, path, id: isFolder ? null : id })))
      return;
    catalogue.changeEntries((entries) => entries.filter((each) => !isSameEntry(each, entry)));
    if (isFolder) catalogue.userDashboards.isOutdated = true;
  }

  #askForNewName(entry: Entry): void {
    const { texts } = this.#app;
    this.renamePrompt = new NamePrompt(
      this.#app.messages,
      {
        kind: "dashboard",
        title: texts.IDS_BTN_RENAME_R,
        submitText: texts.IDS_BTN_RENAME_R,
        currentName: entry.name,
      },
      (name) => this.#rename(entry, name),
    );
  }

  async #rename(entry: Entry, name: string): Promise<boolean> {
    const { catalogue, dashboards, messages, texts } = this.#app;
    const { id, isFolder, path } = entry;
    const refusals = {
      forbidden: isFolder ? texts.FOLDER_INVALID_CHARACTERS : texts.DASHBOARD_INVALID_CHARACTERS,
      empty: texts.IDS_ERR_NAME_EMPTY,
    };
    if (!validateName(name, refusals, messages)) return false;
    const newPath = replaceNameInPath(path, name);
    const treeAction = isFolder ? "renamefolder" : "renamedashboard";
    const change = { treeAction, path, id: isFolder ? null : id, newPath } as const;
    if (!(await changeFolderTree(this.#app, change))) return false;
    catalogue.changeEntries((entries) =>
      entries.map((each) =>
        isSameEntry(each, entry)
          ? { ...each, name, path: replaceNameInPath(each.path, name) }
          : each,
      ),
    );
    if (isFolder) catalogue.userDashboards.isOutdated = true;
    else if (id) dashboards.markChangedAtServer(id);
    const { current } = dashboards;
    const openPath = encodeSpacesInPath(current?.description.path ?? "");
    if (isFolder && openPath.startsWith(path)) {
      current?.updateIdentity({ path: newPath + openPath.slice(path.length) });
    } else if (!isFolder && current?.description.id === id) {
      current.updateIdentity({ name, path: newPath });
    }
    return true;
  }
}

/** Each list has its own object for the same folder or dashboard, so this compares their paths or ids. */
function isSameEntry(one: Entry, other: Entry): boolean {
  if (one.isFolder || other.isFolder)
    return one.isFolder === other.isFolder && one.path === other.path;
  return one.id === other.id;
}
