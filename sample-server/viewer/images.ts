import type { ImagePath } from "../images/ImageLibrary.ts";
import { refuse } from "../routing.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import { refuseOnError, type ViewerCall, type ViewerRoutes } from "./routing.ts";

const MAX_UPLOAD_BYTES = 5_000_000;

/** Lists and changes the uploaded images. The images themselves are public, see `fileRoutes`. */
export const imageRoutes: ViewerRoutes = {
  "GET api/media/images": ({ state }) => state.images.describeFolder(),
  "POST api/media/images": upload,
  "DELETE api/media/images": ({ state, request }) =>
    refuseOnError(state.images.delete(toList(request.json).map(readImagePath))),
  "GET api/media/images/by-path": ({ state, fields }) =>
    refuseOnError(state.images.listFolder(fields.path ?? "")),
  "POST api/media/images/directory": ({ state, body }) =>
    state.images.createFolder(readImagePath(body)),
  "POST api/media/images/move": ({ state, request }) =>
    toList(request.json).map((one) => state.images.move(readMove(toFields(one)))),
  "DELETE api/media/images/tmp/:id": ({ state, path }) => state.images.cancelUpload(path.id ?? ""),
};

function upload({ state, request, fields }: ViewerCall): unknown {
  const { file } = request;
  if (!file) return refuse(400, "There is no file.");
  if (file.size > MAX_UPLOAD_BYTES) return refuse(413, "");
  return state.images.upload(file, fields.path ?? "");
}

function readMove({ uploadId, from, to }: Fields) {
  return {
    ...(typeof uploadId === "string" && { uploadId }),
    ...(from !== undefined && { from: readImagePath(from) }),
    to: readImagePath(to),
  };
}

function readImagePath(data: unknown): ImagePath {
  const { path, name } = toFields(data);
  return { path: toList(path).map(String), name: String(name ?? "") };
}
