import type { ComponentType } from "react";
import { CollectionsDialog } from "./CollectionsDialog.tsx";
import { ConfirmDialog } from "./ConfirmDialog.tsx";
import { DateSetupDialog } from "./DateSetupDialog.tsx";
import { DatesDialog } from "./DatesDialog.tsx";
import { DynamicFilterWindow } from "./DynamicFilterWindow.tsx";
import { FiltersDialog } from "./FiltersDialog.tsx";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { ImportDialog } from "./ImportDialog.tsx";
import { LinksDialog } from "./LinksDialog.tsx";
import { MembersDialog } from "./MembersDialog.tsx";
import { MergeChoiceDialog } from "./MergeChoiceDialog.tsx";
import { SaveCollectionDialog } from "./SaveCollectionDialog.tsx";
import { SavedFiltersDialog } from "./SavedFiltersDialog.tsx";

/** The page's own dialogs, by the types under which they are asked for. */
export const hostDialogs: Readonly<Record<string, ComponentType<HostDialogProps>>> = {
  collectionsdialog: CollectionsDialog,
  confirm: ConfirmDialog,
  dashboardlinks: LinksDialog,
  daterangecallout: DatesDialog,
  datesetupdialog: DateSetupDialog,
  dynamicfilterbuilderdialog: DynamicFilterWindow,
  filtersdialog: FiltersDialog,
  importdashboard: ImportDialog,
  membersdialog: MembersDialog,
  mergecollections: MergeChoiceDialog,
  savecollection: SaveCollectionDialog,
  savedfilters: SavedFiltersDialog,
};
