import { Fragment } from 'preact';

/** Several facts in one line. Put together into one text, no table would know them. */
export function Joined({ parts }: { parts: readonly string[] }) {
  return parts.map((part, index) => (
    <Fragment key={part}>
      {index > 0 && '・'}
      <span>{part}</span>
    </Fragment>
  ));
}
