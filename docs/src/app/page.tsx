export default function Home() {
  return <h1>Zenthari</h1>
}
