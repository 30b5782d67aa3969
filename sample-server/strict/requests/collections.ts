import {
  boolean,
  integer,
  type KnownRequests,
  listOf,
  oneOf,
  optional,
  orNull,
  record,
  text,
} from "../shapes.ts";
import { session } from "./forms.ts";
import { id, member } from "./values.ts";

const key = record({ keyId: integer, dimId: optional(integer) });

const place = { categoryId: integer, keyDimension: key };

const oldCollection = { ...place, collectionName: text, collectionId: integer };

export const collections: KnownRequests = {
  "POST collections/retrieveCollectionTree": {
    all: {
      ...session,
      action: text,
      collectionParams: record({
        refreshCollections: oneOf(true, null),
        returnAllKeyDims: orNull(boolean),
      }),
    },
  },
  "POST collections/renamecollection": {
    collection: {
      ...session,
      action: text,
      collectionParams: record({
        ...oldCollection,
        originalCollectionName: text,
        isReplace: boolean,
        parentFolderId: optional(integer),
      }),
    },
  },
  "POST collections/renamefolder": {
    folder: {
      ...session,
      action: text,
      collectionParams: record({
        ...place,
        originalFolderName: text,
        folderName: text,
        isReplace: boolean,
        parentFolderId: integer,
      }),
    },
  },
  "POST collections/deletecollection": {
    collection: {
      ...session,
      action: text,
      collectionParams: record({ ...oldCollection, parentFolderId: integer }),
    },
  },
  "POST collections/deletefolder": {
    folder: {
      ...session,
      action: text,
      collectionParams: record({ ...place, folderName: text, parentFolderId: integer }),
    },
  },
  "POST collections/addfolder": {
    folder: {
      ...session,
      action: text,
      collectionParams: record({ ...place, folderName: text, parentFolderId: integer }),
    },
  },
  "POST collections/addCollection": {
    collection: {
      ...session,
      action: text,
      parentFolderId: integer,
      collectionParams: record({
        ...place,
        collectionId: orNull(integer),
        collectionName: text,
        parentFolderId: integer,
        isExclude: boolean,
        selections: listOf(member),
        isReplace: boolean,
      }),
    },
  },
  "POST api/filters/data-index": {
    "identifier of members": {
      body: record({
        keyId: integer,
        dimId: integer,
        dateSetupId: orNull(id),
        categoryId: optional(integer),
        collectionId: optional(integer),
      }),
    },
  },
};
