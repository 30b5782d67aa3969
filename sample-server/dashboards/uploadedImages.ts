/** The images that designers have uploaded, by name. All of them are SVG. */
export const UPLOADED_IMAGES: Readonly<Record<string, string>> = {
  "window.svg": `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 360 140">
    <rect width="360" height="140" fill="#f3ead9"/>
    <path d="M0 0h360v24l-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14-18-14-18 14L0 24z" fill="#2f5e8c"/>
    <path d="M36 132V92l-12 0 24-36 24 36H60v40z" fill="#2fa675"/>
    <path d="M268 132V84h-14l32-46 32 46h-14v48z" fill="#52a832"/>
    <g fill="#ef2f41"><rect x="104" y="92" width="44" height="40"/><rect x="164" y="76" width="56" height="56"/></g>
    <g fill="#ffc700"><path d="M122 92h8v40h-8zM188 76h8v56h-8zM164 100h56v8h-56z"/></g>
    <rect y="132" width="360" height="8" fill="#b89b6c"/>
  </svg>`,
  "leave.svg": `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16" fill="none" stroke="#2f5e8c" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">
    <path d="M6 3H3v10h10v-3M9 3h4v4M13 3L7 9"/>
  </svg>`,
  "returns.svg": `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 360 240">
    <rect width="360" height="240" fill="#f3ead9"/>
    <path d="M0 176h360v64H0z" fill="#2f5e8c"/>
    <path d="M0 168h360v12H0z" fill="#b89b6c"/>
    <path d="M104 84h112v84H104z" fill="#d9a066"/>
    <path d="M104 84h112v18H104z" fill="#c58a4e"/>
    <path d="M150 84h20v84h-20z" fill="#e6bd8f"/>
    <path d="M246 168v-56a36 36 0 0 0-36-36h-4" fill="none" stroke="#2fa675" stroke-width="14"/>
    <path d="M212 52v48l-32-24z" fill="#2fa675"/>
  </svg>`,
  "snow.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="160" height="160">
    <rect width="160" height="160" fill="#2f5e8c"/>
    <g fill="#fff"><circle cx="24" cy="30" r="4"/><circle cx="92" cy="12" r="3"/><circle cx="134" cy="62" r="5"/>
    <circle cx="58" cy="84" r="3"/><circle cx="18" cy="126" r="5"/><circle cx="104" cy="128" r="4"/></g>
  </svg>`,
  "paper.svg": `<svg xmlns="http://www.w3.org/2000/svg" width="12" height="12">
    <circle cx="6" cy="6" r="1" fill="#c3d0dd"/>
  </svg>`,
};
