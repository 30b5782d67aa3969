import type { Dimension, Member } from "../company/dimensions.ts";

interface AuthoredItem {
  readonly id: number;
  readonly createdBy: string;
  /** In UTC, even without a "Z" at the end. */
  readonly createdOn: string;
}

interface Resource extends AuthoredItem {
  readonly title: string;
  readonly description: string;
  readonly isFile: boolean;
  readonly fileType: string;
  readonly name: string;
  readonly linkUrl: string;
}

interface Comment extends AuthoredItem {
  readonly text: string;
}

interface Items {
  readonly resources: readonly Resource[];
  readonly comments: readonly Comment[];
}

export interface Information extends Items {
  readonly description: string;
}

export interface Topic extends Items {
  readonly id: number;
  readonly title: string;
  readonly description: string;
}

/** What a user adds to a dashboard or a topic: a comment, a link or a file. */
export interface Addition {
  readonly comment?: string | undefined;
  readonly title?: string | undefined;
  readonly description?: string | undefined;
  readonly link?: string | undefined;
  readonly file?: File | undefined;
}

export const FILES_PATH = "knowledgefiles/";

/** What users have written about dashboards and members. It is lost when the server stops. */
export class Knowledge {
  readonly #dashboards = new Map<string, Information>();
  readonly #topics = new Map<string, readonly Topic[]>();
  readonly #files: File[] = [];
  #lastId = 100;

  /** The sample texts are found by the name of the dashboard, and everything else by its id. */
  getDashboardInformation(id: string, name = ""): Information {
    return this.#dashboards.get(id) ?? DASHBOARDS[name] ?? NOTHING;
  }

  listMemberTopics(dimension: Dimension, { hostCode, name }: Member): readonly Topic[] {
    const known = this.#topics.get(hostCode);
    if (known) return known;
    const isStore = dimension.name === "Store";
    const titles = (isStore && STORE_TOPICS[name]) || TOPICS[dimension.name] || [];
    return titles.map((title, index) => ({
      id: index + 1,
      title,
      description: "",
      ...((index === 0 && isStore && STORES[name]) || { resources: [], comments: [] }),
    }));
  }

  /** Call when another dashboard has replaced this one. */
  forgetDashboard(id: string): void {
    this.#dashboards.set(id, NOTHING);
  }

  setDashboardDescription(id: string, name: string, description: string): void {
    this.#dashboards.set(id, { ...this.getDashboardInformation(id, name), description });
  }

  addToDashboard(id: string, name: string, addition: Addition, author: string): object {
    const item = this.#makeItem(addition, author);
    this.#dashboards.set(id, addItem(this.getDashboardInformation(id, name), item));
    return item;
  }

  /** Returns undefined if the member doesn't have this topic. */
  addToMember(
    dimension: Dimension,
    member: Member,
    topicId: number,
    addition: Addition,
    author: string,
  ): object | undefined {
    const topics = this.listMemberTopics(dimension, member);
    if (!topics.some(({ id }) => id === topicId)) return undefined;
    const item = this.#makeItem(addition, author);
    const changed = topics.map((topic) => (topic.id === topicId ? addItem(topic, item) : topic));
    this.#topics.set(member.hostCode, changed);
    return item;
  }

  /** Finds a file by the text after `FILES_PATH` in the name of its resource. */
  findFile(path: string): File | undefined {
    return this.#files[Number.parseInt(path, 10)];
  }

  #makeItem(addition: Addition, createdBy: string): Resource | Comment {
    this.#lastId += 1;
    const authored = { id: this.#lastId, createdBy, createdOn: new Date().toISOString() };
    const { comment, title = "", description = "", link = "", file } = addition;
    if (comment !== undefined) return { ...authored, text: comment };
    const fileFields = file ? this.#storeFile(file) : { fileType: "link", name: link };
    return {
      ...authored,
      title,
      description,
      isFile: file !== undefined,
      linkUrl: link,
      ...fileFields,
    };
  }

  #storeFile(file: File): Pick<Resource, "fileType" | "name"> {
    const index = this.#files.push(file) - 1;
    const [kind = ""] = file.type.split("/");
    const fileType = ["image", "video", "audio", "text"].includes(kind) ? kind : "noThumb";
    return { fileType, name: `${FILES_PATH}${index}/${encodeURIComponent(file.name)}` };
  }
}

function addItem<Kind extends Items>(items: Kind, item: Resource | Comment): Kind {
  return "text" in item
    ? { ...items, comments: [...items.comments, item] }
    : { ...items, resources: [...items.resources, item] };
}

const NOTHING: Information = { description: "", resources: [], comments: [] };

const link = (id: number, title: string, name: string, description: string): Resource => ({
  id,
  title,
  name,
  description,
  isFile: false,
  fileType: "link",
  linkUrl: name,
  createdBy: "Ines Duarte",
  createdOn: "2026-11-30T08:15:00",
});

const image = (id: number, title: string, description: string): Resource => ({
  id,
  title,
  description,
  isFile: true,
  fileType: "image",
  linkUrl: "",
  name: "uploadedimages/window.svg",
  createdBy: "Tomas Hale",
  createdOn: "2026-12-11T16:40:00Z",
});

const comment = (id: number, createdBy: string, createdOn: string, text: string): Comment => ({
  id,
  createdBy,
  createdOn,
  text,
});

const DASHBOARDS: Readonly<Record<string, Information>> = {
  "Sales Overview": {
    description: `<div>Net sales of all stores, <b>without vouchers</b>. <span style="color: rgb(192, 0, 0);">Red
figures</span> are provisional, those on <span style="background-color: #ffff00">yellow</span> were
corrected.</div><ul><li>Plan: as agreed in October</li><li>Questions: <a href="mailto:figures@brindle.example">figures@brindle.example</a></li></ul>
<p style="text-align: center;"><img src="UploadedImages/window.svg" alt="The shop window" width="160" height="120"><br>
<span style="font-size: 9pt;">The window in December</span></p>`,
    resources: [
      link(
        1,
        "How we count sales",
        "https://brindle.example/handbook/sales",
        "Returns, vouchers, staff discounts",
      ),
      image(2, "Window of the week", "How the shop window should look until Saturday"),
    ],
    comments: [
      comment(
        3,
        "Tomas Hale",
        "2026-12-07T09:05:00Z",
        "Antwerp was closed on the 5th: the street was flooded.",
      ),
      comment(
        4,
        "Ines Duarte",
        "2026-12-14T13:30:00",
        "Porto & Lisbon <3 the new garden range.\nMore of it arrives on Thursday.",
      ),
    ],
  },
  // Written by an attacker, to test that clients run no scripts from the server's texts.
  "Untidy Answers": {
    description: `<img src="x" onerror="document.title='broken in'"><script>document.title='broken in'</script>Mind <a href="javascript:alert(1)">this link</a>.`,
    resources: [
      link(5, "Trap", "javascript:alert(1)", ""),
      link(6, "", "www.brindle.example/news", ""),
    ],
    comments: [comment(7, "<b>Nobody</b>", "some time ago", "<i>Plain</i> text")],
  },
};

const STORES: Readonly<Record<string, Items>> = {
  Antwerp: {
    resources: [link(8, "New lease", "https://brindle.example/leases/antwerp", "From March on")],
    comments: [comment(9, "Tomas Hale", "2026-12-18T07:45:00Z", "The lift works again.")],
  },
};

/** By the names of dimensions. Members of other dimensions have no topics. */
const TOPICS: Readonly<Record<string, readonly string[]>> = {
  Region: ["Market", "Openings & Moves"],
  Store: ["Shop"],
  Product: ["Product"],
};

const STORE_TOPICS: Readonly<Record<string, readonly string[]>> = {
  Porto: ["Shop", "Events"],
};
