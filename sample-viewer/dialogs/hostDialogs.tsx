import type { ComponentType } from "react";
import { ConfirmDialog } from "./ConfirmDialog.tsx";
import { DateSetupDialog } from "./DateSetupDialog.tsx";
import { DatesDialog } from "./DatesDialog.tsx";
import { CollectionsDialog } from "./filters/CollectionsDialog.tsx";
import { DynamicFilterWindow } from "./filters/DynamicFilterWindow.tsx";
import { FilterNameDialog } from "./filters/FilterNameDialog.tsx";
import { FiltersDialog } from "./filters/FiltersDialog.tsx";
import { MembersDialog } from "./filters/MembersDialog.tsx";
import { MergeChoiceDialog } from "./filters/MergeChoiceDialog.tsx";
import { SaveCollectionDialog } from "./filters/SaveCollectionDialog.tsx";
import { SavedFiltersDialog } from "./filters/SavedFiltersDialog.tsx";
import type { HostDialogProps } from "./HostDialogProps.ts";
import { ImportDialog } from "./ImportDialog.tsx";
import { LinksDialog } from "./LinksDialog.tsx";

/** The page's own dialogs, by the `type` with which they are requested. */
export const hostDialogs: Readonly<Record<string, ComponentType<HostDialogProps>>> = {
  collectionsdialog: CollectionsDialog,
  confirm: ConfirmDialog,
  dashboardlinks: LinksDialog,
  daterangecallout: DatesDialog,
  datesetupdialog: DateSetupDialog,
  dynamicfilterbuilderdialog: DynamicFilterWindow,
  filtername: FilterNameDialog,
  filtersdialog: FiltersDialog,
  importdashboard: ImportDialog,
  membersdialog: MembersDialog,
  mergecollections: MergeChoiceDialog,
  savecollection: SaveCollectionDialog,
  savedfilters: SavedFiltersDialog,
};
