package plumivo;

import java.util.Arrays;
import java.util.logging.Level;
import org.bukkit.Server;
import org.bukkit.command.Command;
import org.bukkit.command.CommandSender;
import org.bukkit.command.ConsoleCommandSender;
import org.bukkit.command.RemoteConsoleCommandSender;
import org.bukkit.entity.Player;
import org.bukkit.event.EventHandler;
import org.bukkit.event.Listener;
import org.bukkit.event.command.UnknownCommandEvent;
import org.bukkit.plugin.java.JavaPlugin;

/**
 * `asplayer <player> <command>` runs a command as if the player had typed it: at the player's place, with the player's
 * rights, and what it prints is the player's to read. The program sends every command of a rule this way, and knows the
 * replies by their wording. No reply means that the server could read the command.
 */
public final class AsPlayerBridge extends JavaPlugin implements Listener {
  private static final String NAME = "asplayer";
  /** The game's own words on the command that runs; null when it could read it. */
  private String unreadable;

  @Override
  public void onEnable() {
    try {
      getServer().getPluginManager().registerEvents(this, this);
    } catch (RuntimeException | LinkageError failure) {
      // A plugin that fails here is switched off, and no gift would reach the game.
      getLogger().log(Level.WARNING, "Nobody will hear which commands can't be read", failure);
    }
  }

  /** The server says nothing of it to who runs the command: only the player reads it. */
  @EventHandler
  public void onUnreadable(UnknownCommandEvent event) {
    String words = event.getMessage();
    unreadable = words == null ? null : words.replaceAll("§.", "").replaceAll("\\s+", " ");
  }

  @Override
  public boolean onCommand(CommandSender sender, Command command, String label, String[] words) {
    // Anybody else could act as everybody.
    boolean isConsole = sender instanceof RemoteConsoleCommandSender || sender instanceof ConsoleCommandSender;
    String problem = isConsole ? run(sender.getServer(), words) : "Only the console can use /" + NAME;
    if (problem != null) sender.sendMessage(problem);
    // After a false the server would print a usage text of its own.
    return true;
  }

  /** Gives the reply to a command that had no effect, else null. */
  private String run(Server server, String[] words) {
    // A rule may begin with the command itself, and then it arrives with two.
    if (words.length > 1 && words[1].equalsIgnoreCase(NAME)) {
      return run(server, Arrays.copyOfRange(words, 2, words.length));
    }
    String command = words.length < 2 ? "" : String.join(" ", Arrays.copyOfRange(words, 1, words.length)).strip();
    if (command.isEmpty()) return "Usage: /" + NAME + " <player> <command>";

    Player player = findPlayer(server, words[0]);
    if (player == null) {
      String problem = "Player not found or offline: " + words[0];
      getLogger().warning(problem);
      return problem;
    }
    String entry = player.getName() + ": " + command + " -> ";
    try {
      unreadable = null;
      String problem = server.dispatchCommand(player, command) ? unreadable : "Unknown command: " + command;
      getLogger().info(entry + (problem == null));
      return problem;
    } catch (RuntimeException failure) {
      getLogger().log(Level.WARNING, entry + false, failure);
      // The server wraps what a command throws.
      Throwable reason = failure.getCause() == null ? failure : failure.getCause();
      return reason.getMessage() == null ? reason.toString() : reason.getMessage();
    }
  }

  /** Names that differ only in letter case can be online together. */
  private static Player findPlayer(Server server, String name) {
    Player alike = null;
    for (Player player : server.getOnlinePlayers()) {
      if (player.getName().equals(name)) return player;
      if (player.getName().equalsIgnoreCase(name)) alike = player;
    }
    return alike;
  }
}
