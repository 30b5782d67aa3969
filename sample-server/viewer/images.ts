import type { Place } from "../images/ImageLibrary.ts";
import { refuse } from "../routing.ts";
import { type Fields, toFields, toList } from "../widgets/json.ts";
import { orRefuse, type ViewerCall, type ViewerRoutes } from "./routing.ts";

const MOST_BYTES = 5_000_000;

/** Lists and changes the uploaded images. The images themselves are public, see `fileRoutes`. */
export const images: ViewerRoutes = {
  "GET api/media/images": ({ state }) => state.images.describe(),
  "POST api/media/images": upload,
  "DELETE api/media/images": ({ state, request }) =>
    orRefuse(state.images.delete(toList(request.json).map(readPlace))),
  "GET api/media/images/by-path": ({ state, fields }) =>
    orRefuse(state.images.list(fields.path ?? "")),
  "POST api/media/images/directory": ({ state, body }) =>
    state.images.createFolder(readPlace(body)),
  "POST api/media/images/move": ({ state, request }) =>
    toList(request.json).map((one) => state.images.move(readMove(toFields(one)))),
  "DELETE api/media/images/tmp/:id": ({ state, path }) => state.images.dropUpload(path.id ?? ""),
};

function upload({ state, request, fields }: ViewerCall): unknown {
  const { file } = request;
  if (!file) return refuse(400, "There is no file.");
  if (file.size > MOST_BYTES) return refuse(413, "");
  return state.images.add(file, fields.path ?? "");
}

function readMove({ uploadId, from, to }: Fields) {
  return {
    ...(typeof uploadId === "string" && { uploadId }),
    ...(from !== undefined && { from: readPlace(from) }),
    to: readPlace(to),
  };
}

function readPlace(given: unknown): Place {
  const { path, name } = toFields(given);
  return { path: toList(path).map(String), name: String(name ?? "") };
}
