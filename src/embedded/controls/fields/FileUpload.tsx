import { type ChangeEvent, useRef } from "react";
import { classNames } from "../../../shared/ui/classNames.ts";
import { Button } from "../Button.tsx";
import "./file-upload.css";

type Props = {
  className?: string | undefined;
  buttonText: string;
  /** File extensions, such as ".png,.jpg". */
  accept: string;
  /** The selected files are in `event.target.files`. */
  onChange: (event: ChangeEvent<HTMLInputElement>) => void;
};

export function FileUpload({ className, buttonText, accept, onChange }: Props) {
  const field = useRef<HTMLInputElement>(null);
  return (
    <div className={classNames("file-upload-container", className)}>
      <Button ui="white" className="file-upload-box" handler={() => field.current?.click()}>
        {buttonText}
      </Button>
      <input
        ref={field}
        type="file"
        hidden
        accept={accept}
        aria-label={buttonText}
        onChange={(event) => {
          onChange(event);
          // Otherwise, browsers would ignore the same file if the user selects it again after an error.
          event.target.value = "";
        }}
      />
    </div>
  );
}
